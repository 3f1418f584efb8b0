#pragma once

#include <map>

#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/data/Data.h"
#include "middleware/crypto/Key.h"
#include "middleware/rmc/ServerProtocol.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {

/// The authentication and secure connection services, on two streams of the process's transport.
/// It knows "ann", "bob" and "guest", and "cat" once that account has been created. A password is
/// the name plus "-secret".
class TestBackEnd {
 public:
  static constexpr uint32_t kPrincipalID = 2;
  static constexpr uint32_t kAnn = 3;
  static constexpr uint32_t kBob = 4;
  static constexpr uint32_t kGuest = 5;
  static constexpr uint32_t kCat = 6;
  /// A station's connection id is its principal id plus this.
  static constexpr uint32_t kConnectionIDBase = 100;

  enum class Fault { None, Silence, ForgedTicket, ForeignResponse, ShortResponse, EchoedCheck };

  TestBackEnd();

  StationURL AuthenticationURL() { return mAuthentication.URL(); }
  StationURL SecureURL();
  /// The connections that stations have with either service.
  uint32_t CountConnections();

  Fault fault = Fault::None;
  /// What the account service answers, and whether it then keeps the account.
  qResult creationResult = Result::kSuccess;
  bool keepsNewAccounts = true;
  /// Every request as it arrived, with its call id set to 0.
  std::vector<Bytes> requests;
  /// The content of the last authenticator.
  Bytes authenticator;
  /// What the login answers.
  BackEndConnectionData connectionData;
  /// Offered ahead of a principal's registered URL.
  qList<ConnectionData> decoys;

 private:
  class Listener : public ClientStreamManager {
   public:
    Listener(TestBackEnd& owner, Protocol& service, uint8_t streamID);
    StationURL URL();
    void Receive(EndPoint* endPoint, Buffer* message) override;

   private:
    TestBackEnd& mOwner;
  };

  class Services : public ServerProtocol {
   public:
    Services(TestBackEnd& owner, uint8_t protocolID);

   private:
    qResult Login(const String& name, uint32_t* id, Buffer* response, BackEndConnectionData* data,
                  String* message);
    qResult LoginEx(const String& name, const DataHolder&, uint32_t* id, Buffer* response,
                    BackEndConnectionData* data, String* message);
    qResult CreateAccount(const String& name, const String& key, uint32_t, const String&);
    qResult RequestTicket(uint32_t source, uint32_t target, Buffer* response);
    qResult Register(const qList<StationURL>& urls, uint32_t* connectionID, StationURL* seen);
    qResult RegisterEx(const qList<StationURL>& urls, const DataHolder&, uint32_t* connectionID,
                       StationURL* seen);
    bool RequestConnectionData(uint32_t, uint32_t principalID, qList<ConnectionData>* data);
    bool RequestURLs(uint32_t, uint32_t principalID, qList<StationURL>* urls);

    TestBackEnd& mOwner;
  };

  bool Admit(Buffer* request, Buffer* reply, EndPoint* peer);

  std::map<uint32_t, StationURL> mRegistered;
  Services mTicketService{*this, 10};
  Services mConnectionService{*this, 11};
  Services mAccountService{*this, 25};
  bool mHasCat = false;
  Listener mAuthentication{*this, mTicketService, 1};
  Listener mSecure{*this, mConnectionService, 2};
};

/// The key of a principal of the TestBackEnd.
const Key& KeyOf(uint32_t principalID);
Bytes Sealed(const Bytes& plain, const Key& key);

/// Spells out wire bytes.
Bytes operator+(Bytes a, const Bytes& b);
Bytes U32(uint32_t value);
Bytes Counted(const Bytes& bytes);
Bytes Text(std::string_view text);

}  // namespace Dideze
