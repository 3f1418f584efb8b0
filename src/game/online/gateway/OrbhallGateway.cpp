#include "game/online/gateway/OrbhallGateway.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Locale.h"
#include "engine/system/Timer.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataRestricted.h"
#include "engine/ui/UIPanel.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/Profile.h"
#include "game/band/session/EventReasons.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/TourDuvi.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/online/gateway/DuviProfileCache.h"
#include "game/online/gateway/OrbhallClients.h"
#include "game/online/gateway/UpdateFriendsListJob.h"
#include "middleware/backend/matchmaking/CompetitionClient.h"
#include "middleware/backend/services/PersistentStoreClient.h"
#include "middleware/core/Scheduler.h"

using Dideze::Scheduler;
using Dideze::ScopedCS;

OrbhallGateway* Orbhall = nullptr;

namespace {

constexpr int64_t kRetryAfterLogoutMs = 8'000;
constexpr int64_t kRetryAfterLossMs = 40'000;
constexpr int kNoCallerValue = -1;

}  // namespace

struct OrbhallGateway::ConfigRequest {
  Dideze::String script;
  Call context;  ///< Ends before the text, into which the network thread writes.
};

OrbhallGateway::Clients::Clients(Server& server) : server(server) {
  server.GetCompetitionClient()->RegisterExtraProtocol(&scores);
  server.GetCompetitionClient()->RegisterExtraProtocol(&leaderboards);
  server.GetPersistentStoreClient()->RegisterExtraProtocol(&entities);
  server.GetPersistentStoreClient()->RegisterExtraProtocol(&config);
  server.GetPersistentStoreClient()->RegisterExtraProtocol(&battles);
}

// After a logout the service clients are gone, and have given the protocols back.
OrbhallGateway::Clients::~Clients() {
  if (!server.IsConnected()) return;
  server.GetCompetitionClient()->UnregisterProtocol(&scores);
  server.GetCompetitionClient()->UnregisterProtocol(&leaderboards);
  server.GetPersistentStoreClient()->UnregisterProtocol(&entities);
  server.GetPersistentStoreClient()->UnregisterProtocol(&config);
  server.GetPersistentStoreClient()->UnregisterProtocol(&battles);
}

void OrbhallGateway::Init() { Orbhall = new OrbhallGateway; }

void OrbhallGateway::Terminate() {
  delete Orbhall;
  Orbhall = nullptr;
}

OrbhallGateway::OrbhallGateway()
    : mServer(*TheNet->GetServer()), mProfiles(std::make_unique<DuviProfileCache>()) {
  SetName("orbhall", ObjectDir::sMainDir);
  mServer.AddSink(this);
  ThePlatformMgr->AddSink(this, ConnectionStatusChangedMsg::kType);
  ScopedCS lock(Scheduler::SystemLock());
  Dideze::String::s_uiDefaultStringEncoding = Dideze::String::kLatin1;
}

OrbhallGateway::~OrbhallGateway() { DropClients(); }

DataNode OrbhallGateway::Handle(DataArray* msg, bool warn) {
  using Self = OrbhallGateway;
  using Vtn::Object;
  static const MessageTable<Self> kNews{
      {ServerStatusChangedMsg::kType, &Self::OnServerStatusChanged},
      {UserLoginMsg::kType, &Self::UpdateFriends},
      {ConnectionStatusChangedMsg::kType, &Self::OnConnectionStatusChanged},
      {ProfileChangedMsg::kType, &Self::OnProfileChanged},
  };
  static const MessageTable<Self> kMessages{
      {"state", &Self::mState},
      {"force_logout", &Self::ForceLogout},
      {"set_login_blocked", [](Self& self, bool blocked) { self.mLoginBlocked = blocked; }},
      {"update_char",
       [](Self& self, TourCharLocal* character, Object* callback) {
         self.UpdateChar(character, callback, kNoCallerValue, kAllChecks);
       }},
      {"update_char_sec_data",
       [](Self& self, TourCharLocal* character, Object* callback) {
         self.UpdateCharSecData(character, callback, kNoCallerValue);
       }},
      {"update_duvi",
       [](Self& self, TourDuvi* band, Object* callback) {
         self.UpdateDuvi(band, callback, kNoCallerValue, kAllChecks);
       }},
      {"verify_char_name",
       [](Self& self, const String& name, Object* callback) {
         self.VerifyCharName(name, callback, kNoCallerValue, kAllChecks);
       }},
      {"verify_duvi_name",
       [](Self& self, const String& name, Object* callback) {
         self.VerifyDuviName(name, callback, kNoCallerValue, kAllChecks);
       }},
      {"verify_duvi_motto",
       [](Self& self, const String& motto, Object* callback) {
         self.VerifyDuviMotto(motto, callback, kNoCallerValue, kAllChecks);
       }},
  };
  if (!kNews.Dispatch<>(*this, msg, false).IsUnhandled()) return true;
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void OrbhallGateway::Poll() {
  if (MayLogIn()) {
    mState = kLoggingIn;
    mServer.Login();
  }
  mPool.Poll();
  if (mPool.HasTimedOut()) {
    ForceLogout();
    FailAllOutstandingCalls();
  }
  PollConfig();
  mJobs.Poll();
}

// Logging in and out

bool OrbhallGateway::IsConnected() const { return mClients && mServer.IsConnected(); }

bool OrbhallGateway::IsLoginMandatory() { return TheGameMode && !ModeHas("local_network"); }

bool OrbhallGateway::MayLogIn() const {
  if (mState != kLoggedOut && mState != kConnectionLost) return false;
  if (mLoginBlocked || !ThePlatformMgr->IsOnlineAvailable()) return false;
  // A login that fails or ends closes the connection, and the next opens it again.
  const bool isOpen = ThePlatformMgr->IsConnected();
  if (!isOpen && mRetryLoginMs == 0) return false;
  if (SystemMs() < mRetryLoginMs && !(isOpen && IsLoginMandatory())) return false;
  if (TheModifierMgr && !TheModifierMgr->IsFeatureEnabled(ModifierMgr::kOnlineFeature))
    return false;
  const auto* song = ObjectDir::sMainDir->Find<UIPanel>("game", false);
  return !song || song->GetState() == UIPanel::kUnloaded;
}

void OrbhallGateway::ForceLogout() {
  if (mState != kLoggedIn && mState != kLoggingIn) return;
  mState = kLoggingOut;
  mServer.Logout();
}

void OrbhallGateway::OnServerStatusChanged(const ServerStatusChangedMsg& msg) {
  msg.Connected() ? OnServerUp() : OnServerDown();
  Export(msg);
}

void OrbhallGateway::OnServerUp() {
  if (mClients || !mServer.IsConnected()) return;
  mState = kLoggedIn;
  ScopedCS lock(Scheduler::SystemLock());
  mClients = std::make_unique<Clients>(mServer);
  mConfig = std::make_unique<ConfigRequest>();
  mClients->config.CallGetConfig(&mConfig->context, PrepareConfig(), nullptr, &mConfig->script);
}

void OrbhallGateway::OnServerDown() {
  const bool wanted = mState == kLoggingOut;
  mState = wanted ? kLoggedOut : kConnectionLost;
  mRetryLoginMs = SystemMs() + (wanted ? kRetryAfterLogoutMs : kRetryAfterLossMs);
  DropClients();
  if (!wanted && IsLoginMandatory()) {
    TheFrontEnd->TriggerEvent("lost_connection", Message("init", kBackEndLost));
  }
}

void OrbhallGateway::DropClients() {
  ScopedCS lock(Scheduler::SystemLock());
  mClients.reset();
}

void OrbhallGateway::OnConnectionStatusChanged(bool connected) {
  if (mState != kConnectionLost || !connected) return;
  mState = kLoggedOut;
  mRetryLoginMs = SystemMs();
}

void OrbhallGateway::OnProfileChanged(const Profile* profile) {
  if (!profile || !profile->HasValidSaveData() || !profile->IsActive()) return;
  if (mServer.GetPlayerID(profile->GetPadNum()) != 0) UpdateFriends(profile->GetPadNum());
}

void OrbhallGateway::UpdateFriends(int pad) {
  mJobs.QueueJob(std::make_unique<UpdateFriendsListJob>(pad));
}

// The service's script

String OrbhallGateway::PrepareConfig() { return MakeString("((locale %s))", SystemLanguage()); }

void OrbhallGateway::PollConfig() {
  if (!mConfig || mConfig->context.CallIsInProgress()) return;
  const std::unique_ptr<ConfigRequest> request = std::move(mConfig);
  if (request->context.GetState() == Call::CallSuccess) ExecuteConfig(request->script);
}

void OrbhallGateway::ExecuteConfig(std::string_view text) {
  const DataArrayPtr script = DataReadString(text, DataOrigin::kOutside);
  if (!script || script->Size() == 0) return;
  if (script->Size() == 1 && script->Node(0).Type() == kDataCommand) {
    DataExecuteScriptRestricted(script);
  } else {
    DataExecuteRestricted(script);
  }
}

// What all requests share

void OrbhallGateway::CancelOutstandingCalls(const Vtn::Object* callback) {
  if (Orbhall) Orbhall->mPool.CancelOutstandingContexts(callback);
}

void OrbhallGateway::SendFailure(Vtn::Object* callback, int code, int callerValue) {
  if (callback) callback->Handle(OrbhallOpCompleteMsg(false, code, callerValue), true);
}

OrbhallGateway::Call* OrbhallGateway::BeginCall(Vtn::Object* callback, Updatable* filler) {
  if (!IsConnected()) {
    SendFailure(callback, OrbhallOpCompleteMsg::kCallFailed, 0);
    return nullptr;
  }
  const ContextWrapper* wrapper = mPool.NewContextWrapper(callback, filler, kNoCallerValue);
  return wrapper ? wrapper->GetContext() : nullptr;
}

uint32_t OrbhallGateway::PlayerIDOf(int user) const {
  return IsConnected() ? mServer.GetPlayerID(JoypadGetUsersPadNum(user)) : 0;
}

int8_t OrbhallGateway::GetRoleID(TrackType part) {
  switch (part) {
    case kTrackGuitar:
      return 1;
    case kTrackBass:
      return 2;
    case kTrackDrum:
      return 3;
    case kTrackVocals:
      return 4;
    default:
      return -1;
  }
}

int8_t OrbhallGateway::GetDifficultyID(int difficulty) {
  return static_cast<int8_t>(difficulty >= 0 && difficulty < kNumDifficulties ? difficulty + 1
                                                                              : -1);
}

Dideze::QKGuid OrbhallGateway::VtToQKGuid(const VtGuid& guid) {
  return {guid.Chunk32(0), guid.Chunk32(1), guid.Chunk32(2), guid.Chunk32(3)};
}

VtGuid OrbhallGateway::QKToVtGuid(const Dideze::QKGuid& guid) {
  return {guid.m_uiChunk0, guid.m_uiChunk1, guid.m_uiChunk2, guid.m_uiChunk3};
}

// The engine's empty date has the day 0, which no calendar has.
Dideze::DateTime OrbhallGateway::ToServiceDate(const DateTime& time) {
  return Dideze::DateTime(time.Year(), time.Month(), std::max(time.Day(), 1), time.Hour(),
                          time.Minute(), time.Second());
}

DateTime OrbhallGateway::FromServiceDate(const Dideze::DateTime& time) {
  if (time == Dideze::DateTime::Never) return {};
  return DateTime(time.GetYear(), time.GetMonth(), time.GetDay(), time.GetHour(), time.GetMinute(),
                  time.GetSecond());
}
