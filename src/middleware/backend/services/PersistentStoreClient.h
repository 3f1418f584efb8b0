#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/data/Data.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// No request of the persistent store is in use.
class PersistentStoreProtocolClient : public ServiceProtocol<ClientProtocol, 24> {
 public:
  PersistentStoreProtocolClient() {
    DeclareResults<qList<String>>({1});
    DeclareResults<bool>({2, 3});
    DeclareResults<bool, Buffer>({4});
    DeclareResults<DataHolder>({6});
    DeclareResults<qList<DataHolder>>({7});
  }
};

/// The client of the back end's persistent store. Owned by the host.
class PersistentStoreClient : public ServiceClient {
 public:
  PersistentStoreClient() : ServiceClient(Type::PersistentStore) { AnyDataAdapter::Register(); }
  ~PersistentStoreClient() override { UnregisterProtocols(); }

 private:
  bool RegisterProtocols() override { return RegisterProtocol(&mProtocol); }

  PersistentStoreProtocolClient mProtocol;
};

}  // namespace Dideze
