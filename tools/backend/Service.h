#pragma once

#include "backend/Storage.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/rmc/ServerProtocol.h"

namespace Dideze {

class BackEndServer;

/// One protocol of the back end, which owns it. A service declares its methods in its constructor
/// (see ServerProtocol) and is added in services/Services.cpp. GetCallerPID is the principal that
/// the caller has proved to be.
class Service : public ServerProtocol {
 public:
  /// Who may call. Each admits those below it too.
  enum class Audience { kAnybody, kGuests, kPlayers };

  Service(BackEndServer& server, uint8_t protocolID, Audience audience = Audience::kPlayers);

  /// A station has logged out, or was lost.
  virtual void ConnectionClosed([[maybe_unused]] uint32_t connectionID) {}

 protected:
  BackEndServer& Server() const { return mServer; }
  Storage& GetStorage() const;

  /// Fails the call. A method that has a result returns this.
  template <class Value = void>
  Value Refuse(qResult why) {
    SetCallError(why);
    return Value();
  }

 private:
  bool DispatchProtocolMessage(Message& request, Message& results) override;
  bool AdmitsCaller() const;

  BackEndServer& mServer;
  Audience mAudience;
};

}  // namespace Dideze
