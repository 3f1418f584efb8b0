#pragma once

#include "middleware/base/Containers.h"
#include "middleware/objects/store/DORef.h"
#include "middleware/rmc/ProtocolRequestBroker.h"
#include "middleware/rmc/ServerProtocol.h"

namespace Dideze {

/// Writes the requests by which a master creates duplicas and hands itself over. None has a
/// response; a new master answers with a call outcome. `datasets` is a discovery message.
class DOProtocolClient {
 public:
  enum Method : uint32_t { kMigrateObject = 1, kCreateDuplica, kCreateAndPromoteDuplica };

  static bool MigrateObject_PrepareRequest(Message& request, uint16_t callID, DOHandle oldMaster,
                                           DOHandle object, DOHandle newMaster,
                                           MasterVersion version, const qList<DOHandle>& locations);
  static bool CreateDuplica_PrepareRequest(Message& request, DOHandle object, DOHandle master,
                                           MasterVersion version, const Buffer& datasets);
  static bool CreateAndPromoteDuplica_PrepareRequest(Message& request, uint16_t callID,
                                                     DOHandle object, DOHandle master,
                                                     MasterVersion version, const Buffer& datasets,
                                                     const qList<DOHandle>& locations);
};

/// Carries out those requests. Owned by the DOCore.
class DOProtocolServer : public ServerProtocol {
 public:
  DOProtocolServer();

  /// Runs a DOPROTOCOL message that stands after its type.
  void ProcessRequest(Message& request);

 private:
  void MigrateObject(uint16_t callID, DOHandle oldMaster, DOHandle object, DOHandle newMaster,
                     MasterVersion version, const qList<DOHandle>& locations);
  void CreateDuplica(DOHandle object, DOHandle master, MasterVersion version, Buffer& datasets);
  void CreateAndPromoteDuplica(uint16_t callID, DOHandle object, DOHandle master,
                               MasterVersion version, Buffer& datasets,
                               const qList<DOHandle>& locations);

  DOHandle GetSender() const { return mSender; }
  bool CreateDuplicaImpl(DOHandle handle, const MasterStationRef& master, Buffer& datasets);
  bool AddDuplica(DOHandle handle, const MasterStationRef& master, Message& discovery);
  bool RenewDuplica(DuplicatedObject& object, const MasterStationRef& master, Message& discovery);

  ProtocolRequestBroker mBroker;
  DOHandle mSender;
};

}  // namespace Dideze
