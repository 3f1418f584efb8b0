#include "game/net/server/Server.h"

#include <charconv>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "game/net/peer/MiddlewareHost.h"
#include "game/net/server/SocialService.h"
#include "game/net/server/VeltranoGathering.h"
#include "middleware/backend/accounts/AccountManagementClient.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/console/JobNintendoLogin.h"
#include "middleware/backend/console/NintendoClient.h"
#include "middleware/backend/matchmaking/CompetitionClient.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"
#include "middleware/backend/services/NATTraversalClient.h"
#include "middleware/backend/services/PersistentStoreClient.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/RootTransport.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Standby.h"
#include "platform/machine/Storage.h"

using Dideze::CallContext;
using Dideze::ProtocolCallContext;
using Dideze::Scheduler;
using Dideze::ScopedCS;

namespace {

/// The name of the account that is made for the machine itself.
constexpr char kHostName[] = "duvi";

/// The back end forgets a machine that has been silent for this long.
constexpr int64_t kBackEndsPatienceNanos = 60 * platform::Clock::kNanosPerSecond;

String ChosenAddressPath() { return platform::UserFolder() + "/server_address"; }

}  // namespace

/// Made anew for each login, and destroyed under the system lock before it ends.
struct Server::Clients {
  bool Bind(Dideze::Credentials* login) {
    if (!matchMaking.Bind(login) || !matchMaking.RegisterExtraProtocol(&customFind)) return false;
    matchMaking.RegisterPrototype(std::make_unique<Dideze::VeltranoGathering>());
    return friends.Bind(login) && messaging.Bind(login) && store.Bind(login) &&
           competitions.Bind(login) && natTraversal.Bind(login);
  }

  Dideze::CustomMatchMakingClient customFind;
  Dideze::MatchMakingClient matchMaking;
  Dideze::FriendsClient friends;
  Dideze::MessagingClient messaging{true};
  Dideze::PersistentStoreClient store;
  Dideze::CompetitionClient competitions{&matchMaking};
  Dideze::NATTraversalClient natTraversal;
};

Server::Server()
    : mBackEnd(std::make_unique<Dideze::NintendoClient>()),
      mLoginCall(std::make_unique<ProtocolCallContext>()),
      mLogoutCall(std::make_unique<ProtocolCallContext>()),
      mSocial(std::make_unique<SocialService>(*this)) {
  SetName("server", ObjectDir::sMainDir);
  mNanosAsleep = platform::NanosAsleep();
  ReadSettings();
  Dideze::BackEndServices::SetSandboxAccessKey(mSettings.accessKey);
  mBackEnd->SetEffectiveLoginTimeout(mSettings.loginTimeoutMs);
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  if (HasAddress()) ThePlatformMgr->OpenNintendoConnection();
}

Server::~Server() {
  mBackEnd->GiveUpLogin();
  if (IsConnected()) LogoutImpl(false);
  ScopedCS lock(Scheduler::SystemLock());
  CallContext termination;
  if (mBackEnd->Terminate(&termination)) termination.Wait();
  mLoginCall->Wait();
  SetStep(Step::kNone);
  mBackEnd.reset();
}

void Server::ReadSettings() {
  const DataArray* config = SystemConfig("net", "server");
  mSettings = {.port = static_cast<uint16_t>(config->Find<int>("port")),
               .loginTimeoutMs = config->Find<int>("login_timeout"),
               .name = UTF8toASCII(OptionStr("name", config->Find<String>("name"))),
               .accessKey = config->Find<String>("access_key"),
               .guestPassword = config->Find<String>("guest_password"),
               .password = config->Find<String>("password")};
  const String chosen =
      platform::ReadWholeFile(ChosenAddressPath()).value_or(config->Find<String>("address"));
  const String address = OptionStr("server", chosen.substr(0, chosen.find('\n')));
  if (!SetAddress(address)) Warn("The back end's address \"%s\" has a bad port", address);
}

bool Server::SetAddress(std::string_view address) {
  const size_t colon = address.find(':');
  uint16_t port = mSettings.port;
  if (colon != address.npos) {
    const std::string_view digits = address.substr(colon + 1);
    const char* digitsEnd = digits.data() + digits.size();
    const auto [end, error] = std::from_chars(digits.data(), digitsEnd, port);
    if (error != std::errc() || end != digitsEnd) return false;
  }
  mGivenAddress = address;
  mHost = address.substr(0, colon);
  mPort = port;
  return true;
}

bool Server::ChooseAddress(std::string_view address) {
  if (!SetAddress(address)) return false;
  if (!platform::WriteWholeFile(ChosenAddressPath(), mGivenAddress + '\n')) {
    Warn("Cannot keep the back end's address in %s", ChosenAddressPath());
  }
  return true;
}

DataNode Server::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Server> kMessages{
      {"login", &Server::Login},
      {"logout", &Server::Logout},
      {"is_connected", &Server::IsConnected},
      {"is_logging_in", &Server::IsLoggingIn},
      {"get_address", &Server::mGivenAddress},
      {"choose_address", &Server::ChooseAddress},
      {"get_username", &Server::GetUsername},
      {SigninChangedMsg::kType, &Server::OnSigninChanged},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void Server::Poll() {
  if (mStep == Step::kLookingUp) {
    PollLookup();
  } else if (IsLoggingIn() && !mLoginCall->CallIsInProgress()) {
    mStep == Step::kLoggingIn ? FinishLogin() : FinishCreatingAccount();
  }
  if (IsForgotten() || (IsConnected() && !mBackEnd->IsConnected())) Logout();
  mSocial->Poll();
}

/// The middleware would take a minute to notice what a long sleep has done.
bool Server::IsForgotten() {
  const int64_t before = std::exchange(mNanosAsleep, platform::NanosAsleep());
  return IsConnected() && mNanosAsleep - before > kBackEndsPatienceNanos;
}

// Logging in

void Server::SetStep(Step step) {
  mStep = step;
  MiddlewareHost::UseLoginHeap(IsLoggingIn());
}

void Server::Login() {
  if (IsConnected()) return Export(ServerStatusChangedMsg(true));
  if (IsLoggingIn()) return;
  if (!HasAddress()) return FailLogin();
  SetStep(Step::kLookingUp);
  ThePlatformMgr->DoDNSLookup(mHost);
  ThePlatformMgr->OpenNintendoConnection();
}

// The last login and logout have to be over, before the middleware takes another login.
void Server::PollLookup() {
  if (!ThePlatformMgr->FinishDNSLookup(mAddress)) return;
  // The middleware would look the name up again, under the system lock.
  if (mAddress.empty()) return FailLogin();
  if (!mLoginCall->CallIsInProgress() && !mLogoutCall->CallIsInProgress()) StartLogin();
}

void Server::StartLogin() {
  SetStep(Step::kLoggingIn);
  const uint64_t userNumber = platform::OnlineLibrary::Machine().UserNumber().value_or(0);
  mLoginName = GetUsername() + ';' + std::to_string(userNumber);
  mBackEnd->SetConnectionInfo({mAddress, mPort, mSettings.accessKey, mSettings.guestPassword});
  if (!mBackEnd->Login(mLoginCall.get(), mLoginName, &mCredentials, nullptr)) FailLogin();
}

void Server::FinishLogin() {
  if (mLoginCall->GetOutcome() == Dideze::Result::kInvalidUsername) return CreateAccount();
  if (mLoginCall->GetState() != CallContext::CallSuccess) return FailLogin();
  SetStep(Step::kNone);
  if (!BindClients()) return LogoutImpl(true);
  mPrincipalIDs[kLoginPad] = GetPlayerID(kLoginPad);
  mAccount = MakeString("%s:%u/%u", mHost, mPort, GetPlayerID(kLoginPad));
  Export(ServerStatusChangedMsg(true));
  if (IsConnected()) Export(UserLoginMsg(kLoginPad));
}

bool Server::BindClients() {
  ScopedCS lock(Scheduler::SystemLock());
  // Sessions stay on the port that the back end tells other machines.
  Dideze::RootTransport::s_uiWellKnownPortNumber = mBackEnd->GetStreamManager()->GetPort();
  mClients = std::make_unique<Clients>();
  mClients->messaging.RegisterMessagingNotificationHandler(mSocial.get());
  return mClients->Bind(mCredentials);
}

void Server::CreateAccount() {
  SetStep(Step::kCreatingAccount);
  if (!Dideze::AccountManagementClient::CreateAccount(
          mLoginCall.get(), mSettings.guestPassword, mAddress, mPort, kHostName, mSettings.password,
          Dideze::JobNintendoLogin::kAccountValue, "")) {
    FailLogin();
  }
}

void Server::FinishCreatingAccount() {
  mLoginCall->GetState() == CallContext::CallSuccess ? StartLogin() : FailLogin();
}

void Server::FailLogin() {
  SetStep(Step::kNone);
  Export(ServerStatusChangedMsg(false));
  if (!IsLoggingIn()) ThePlatformMgr->CloseNintendoConnection();
}

// Logging out

void Server::Logout() {
  if (IsLoggingIn()) mBackEnd->GiveUpLogin();
  LogoutImpl(true);
}

// The lock keeps the logout from starting until the sinks have taken their protocols back.
void Server::LogoutImpl(bool notify) {
  ScopedCS lock(Scheduler::SystemLock());
  SetStep(Step::kNone);
  mClients.reset();
  mCredentials = nullptr;
  mAccount.clear();
  mPrincipalIDs = {};
  if (!mLogoutCall->CallIsInProgress()) mBackEnd->Logout(mLogoutCall.get());
  if (!notify) return;
  Export(ServerStatusChangedMsg(false));
  if (!IsLoggingIn()) ThePlatformMgr->CloseNintendoConnection();
}

bool Server::OnSigninChanged(const SigninChangedMsg& msg) {
  for (size_t pad = 0; pad < mPrincipalIDs.size(); ++pad) {
    const bool changed = msg.ChangedMask() & 1u << pad;
    if (changed && !ThePlatformMgr->IsSignedIntoLive(pad)) mPrincipalIDs[pad] = 0;
  }
  return IsConnected();
}

// What a login gives

uint32_t Server::GetPlayerID(int) const {
  return IsConnected() ? mCredentials->GetPrincipalID() : 0;
}

std::vector<uint32_t> Server::GetAllPlayerIDs() const {
  const uint32_t id = GetPlayerID(kLoginPad);
  return id != 0 ? std::vector{id} : std::vector<uint32_t>{};
}

Dideze::SecureConnectionClient* Server::GetSecureConnectionClient() const {
  ScopedCS lock(Scheduler::SystemLock());
  return mBackEnd->GetSecureConnectionClient();
}

Dideze::MatchMakingClient* Server::GetMatchMakingClient() const {
  return mClients ? &mClients->matchMaking : nullptr;
}

Dideze::CustomMatchMakingClient* Server::GetCustomMatchMakingClient() const {
  return mClients ? &mClients->customFind : nullptr;
}

Dideze::FriendsClient* Server::GetFriendsClient() const {
  return mClients ? &mClients->friends : nullptr;
}

Dideze::MessagingClient* Server::GetMessagingClient() const {
  return mClients ? &mClients->messaging : nullptr;
}

Dideze::CompetitionClient* Server::GetCompetitionClient() const {
  return mClients ? &mClients->competitions : nullptr;
}

Dideze::PersistentStoreClient* Server::GetPersistentStoreClient() const {
  return mClients ? &mClients->store : nullptr;
}
