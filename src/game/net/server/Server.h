#pragma once

#include <array>
#include <memory>
#include <utility>
#include <vector>

#include "engine/obj/Message.h"
#include "engine/obj/MsgSource.h"

namespace Dideze {
class CompetitionClient;
class Credentials;
class CustomMatchMakingClient;
class FriendsClient;
class MatchMakingClient;
class MessagingClient;
class NintendoClient;
class PersistentStoreClient;
class ProtocolCallContext;
class SecureConnectionClient;
}  // namespace Dideze

class SocialService;
struct SigninChangedMsg;

/// The machine has logged in; or else it has failed to, or has logged out.
struct ServerStatusChangedMsg : Message {
  static constexpr char kType[] = "server_status_changed";
  using Message::Message;
  explicit ServerStatusChangedMsg(bool connected) : Message(kType, connected) {}
  bool Connected() const { return Data()->Bool(2); }
};

struct UserLoginMsg : Message {
  static constexpr char kType[] = "user_login";
  using Message::Message;
  explicit UserLoginMsg(int pad) : Message(kType, pad) {}
  int PadNum() const { return Data()->Int(2); }
};

/// The machine's login to the online back end, which all its players share, and the clients of the
/// services there. It contacts nothing unless a back end is named: by the option --server, or
/// else by the player, or else in config/server.dta. Owned by Net; scripts know it as "server".
///
/// Each login ends in a "server_status_changed". After one that says 0 the platform's connection is
/// closed, until somebody opens it or logs in again.
class Server : public MsgSource {
 public:
  Server();
  /// Blocks until the back end has been left or is given up; see MiddlewareHost::LimitFarewells.
  ~Server() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll();

  /// A name or an address, with ":port" unless it is the usual one; empty for none. It counts from
  /// the next login. False when the port is no port, which changes nothing.
  bool SetAddress(std::string_view address);
  /// The same, and it is kept in the user's folder for later runs.
  bool ChooseAddress(std::string_view address);
  bool HasAddress() const { return !mHost.empty(); }

  void Login();
  /// Gives up a login that is in progress.
  void Logout();
  bool IsConnected() const { return mClients != nullptr; }
  bool IsLoggingIn() const { return mStep != Step::kNone; }

  /// The same for every pad; 0 while logged out.
  uint32_t GetPlayerID(int pad) const;
  /// That id, or none.
  std::vector<uint32_t> GetAllPlayerIDs() const;

  /// Names the service and the account there, as "host:port/id"; empty while logged out. A service
  /// that has lost its data gives another id.
  const String& GetAccount() const { return mAccount; }

  /// The name for the next login. That of the settings stands in for an empty one.
  const String& GetUsername() const { return mUsername.empty() ? mSettings.name : mUsername; }
  void SetUsername(std::string_view name) { mUsername = name; }
  /// That of the last login: the user name, ";" and the machine's user number, which is a secret.
  const String& GetLoginName() const { return mLoginName; }

  Dideze::SecureConnectionClient* GetSecureConnectionClient() const;
  // Each is null while logged out.
  Dideze::MatchMakingClient* GetMatchMakingClient() const;
  Dideze::CustomMatchMakingClient* GetCustomMatchMakingClient() const;
  Dideze::FriendsClient* GetFriendsClient() const;
  Dideze::MessagingClient* GetMessagingClient() const;
  Dideze::CompetitionClient* GetCompetitionClient() const;
  Dideze::PersistentStoreClient* GetPersistentStoreClient() const;

 private:
  struct Clients;

  enum class Step { kNone, kLookingUp, kLoggingIn, kCreatingAccount };

  struct Settings {
    uint16_t port = 0;
    int loginTimeoutMs = 0;
    String name;
    String accessKey;
    String guestPassword;
    String password;
  };

  static constexpr int kLoginPad = 0;

  void ReadSettings();
  void SetStep(Step step);
  void PollLookup();
  void StartLogin();
  void FinishLogin();
  bool BindClients();
  void CreateAccount();
  void FinishCreatingAccount();
  void FailLogin();
  bool IsForgotten();
  void LogoutImpl(bool notify);
  bool OnSigninChanged(const SigninChangedMsg& msg);

  Settings mSettings;
  String mGivenAddress;
  String mHost;
  uint16_t mPort = 0;
  String mAddress;  ///< The host's in figures, looked up for each login.
  String mUsername;
  String mLoginName;
  String mAccount;

  Step mStep = Step::kNone;
  int64_t mNanosAsleep = 0;                 ///< Of this machine, at the last poll.
  std::array<uint32_t, 4> mPrincipalIDs{};  ///< By pad.

  std::unique_ptr<Dideze::NintendoClient> mBackEnd;
  Dideze::Credentials* mCredentials = nullptr;
  std::unique_ptr<Dideze::ProtocolCallContext> mLoginCall;
  std::unique_ptr<Dideze::ProtocolCallContext> mLogoutCall;
  std::unique_ptr<SocialService> mSocial;
  std::unique_ptr<Clients> mClients;  ///< Null while logged out.
};
