#pragma once

#include <map>
#include <memory>
#include <vector>

#include "backend/Accounts.h"
#include "backend/Service.h"
#include "middleware/rmc/ClientProtocol.h"
#include "middleware/rmc/ProtocolRequestBroker.h"
#include "middleware/transport/Network.h"

namespace Dideze {

class Listener;

/// Stands in for the online servers. Stations authenticate on one port, and with the ticket that
/// they get there log in on the next.
///
/// It runs as the scheduler dispatches, and is used under the system lock. Its host sets the
/// sandbox's access key first, and chooses the same compression as the stations.
class BackEndServer : public EndPointEventHandler {
 public:
  /// A station that has proved its principal.
  struct Login {
    uint32_t principalID = 0;
    EndPoint* connection = nullptr;
    qList<StationURL>
        urls;  ///< Where others may reach it, its public URL last. None until it has said.
    uint32_t number = 0;  ///< Counts up from login to login.
  };

  /// It knows what it has saved in `dataFolder`, if one is given; see GetStorage().Save().
  explicit BackEndServer(const String& guestPassword, const std::string& dataFolder = {});
  ~BackEndServer() override;

  /// Listens on `port` and the one after it; for 0, on a free pair. False when it cannot.
  bool Listen(uint16_t port);
  uint16_t GetPort() const { return mPort; }
  /// On both ports.
  uint32_t CountConnections() const;

  /// Builds a service from this server and the arguments, and keeps it.
  template <class Kind, class... Arguments>
  Kind& AddService(Arguments&&... arguments) {
    const auto service = MakeRef<Kind>(*this, std::forward<Arguments>(arguments)...);
    mBroker.RegisterProtocol(service.Get());
    mServices.push_back(service);
    return *service.Get();
  }

  /// Null when there is no service of that kind.
  template <class Kind>
  Kind* FindService() const {
    for (const Ref<Service>& service : mServices) {
      if (auto* found = dynamic_cast<Kind*>(service.Get())) return found;
    }
    return nullptr;
  }

  Storage& GetStorage() { return mStorage; }
  Accounts& GetAccounts() { return mAccounts; }
  /// Each is null when there is none. A principal that is logged in twice goes by its later login.
  Login* FindLogin(uint32_t connectionID);
  Login* FindLoginOf(uint32_t principalID);
  /// Whether the station is there, as far as can be told. One that is not may yet come back.
  bool IsHeardFrom(uint32_t connectionID);

  /// Calls a method of a station, without waiting for the answer.
  template <class... Arguments>
  void Push(const Login& login, uint8_t protocolID, uint32_t methodID,
            const Arguments&... arguments) {
    ProtocolCallContext call;
    ClientFor(login, protocolID).Call(&call, methodID, arguments...);
  }

  void Receive(EndPoint* connection, Buffer* message) override;
  void FaultDetection(EndPoint* connection, uint32_t) override { Forget(*connection); }
  void PeerDisconnected(EndPoint* connection) override { Forget(*connection); }

 protected:
  /// Judges a request to connect to the second port.
  virtual bool Admit(Buffer* request, Buffer* reply, EndPoint* connection);

 private:
  /// Above those of all principals.
  static constexpr uint32_t kFirstSpareConnectionID = 1 << 30;

  bool ListenOn(uint16_t port);
  ClientProtocol& ClientFor(const Login& login, uint8_t protocolID);
  void Forget(const EndPoint& connection);

  Network::Use mNetwork;
  Storage mStorage;
  Accounts mAccounts;
  /// By connection id: that of the principal, or a spare one while the principal is logged in.
  std::map<uint32_t, Login> mLogins;
  uint32_t mLoginCount = 0;

  ProtocolRequestBroker mBroker;
  std::vector<Ref<Service>> mServices;
  std::map<uint8_t, Ref<ClientProtocol>> mClients;

  uint16_t mPort = 0;
  std::unique_ptr<Listener> mAuthentication;
  std::unique_ptr<Listener> mSecure;
};

}  // namespace Dideze
