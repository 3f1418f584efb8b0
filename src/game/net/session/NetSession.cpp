// The session as a whole: making and ending it, its script interface, and sending.

#include "game/net/session/NetSession.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/Timer.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/sync/SyncStore.h"

NetSession* TheNetSession = nullptr;

/// Hosts a new peer session as soon as that can be done without waiting for the last to go.
class NetSession::MakeDidezeSessionJob : public Job {
 public:
  explicit MakeDidezeSessionJob(NetSession& session) : mSession(session) {}

  void Start() override {}
  void Cancel(Vtn::Object*) override {}

  bool IsFinished() override {
    if (DidezeSession::StillDeleting()) return false;
    mSession.HostPeerSession();
    return true;
  }

 private:
  NetSession& mSession;
};

NetSession::NetSession() {
  TheNetSession = this;
  SetName("session", ObjectDir::sMainDir);
  const DataArray* config = SystemConfig("net", "session");
  mJoinWaitMs = config->Find<int>("join_wait_time");
  mGameStartDelayMs = config->Find<int>("game_start_delay");
  RegisterSessionMessages();
}

NetSession::~NetSession() {
  mPeers.reset();
  DidezeSession::FinishDeleting();
  TheNetSession = nullptr;
}

DataNode NetSession::Handle(DataArray* msg, bool warn) {
  using Flag = std::optional<bool>;
  static const MessageTable<NetSession> kMessages{
      {"clear", [](NetSession& self, Flag abandon) { self.Clear(abandon.value_or(false)); }},
      {"reset",
       [](NetSession& self, int host, Flag async) { self.Reset(host, async.value_or(true)); }},
      {"disabled", &NetSession::Disabled},
      {"done_loading", &NetSession::DoneLoading},
      {"send_msg", &NetSession::OnSendMsg},
      {"send_msg_to_all", &NetSession::OnSendMsgToAll},
      {"num_players", &NetSession::NumPlayers},
      {"num_open_slots", &NetSession::NumOpenSlots},
      {"num_other_machines",
       [](NetSession& self) { return static_cast<int>(self.OtherMachines().size()); }},
      {"is_local", &NetSession::IsLocal},
      {"state", &NetSession::GetState},
      {"is_local_player", &NetSession::IsLocalPlayer},
      {"has_player", &NetSession::HasPlayer},
      {"get_local_host", &NetSession::GetLocalHost},
      {"is_busy", &NetSession::IsBusy},
      {"remove_local", &NetSession::RemoveLocalPlayer},
      {"add_local", &NetSession::AddLocalPlayer},
      {"end_game", &NetSession::OnEndGame},
      {"set_invites_allowed", &NetSession::SetInvitesAllowed},
      {"set_all_local_ready_status", &NetSession::SetAllLocalReadyStatus},
      {"disconnect", &NetSession::Disconnect},
      {"ignore_remote_messages", &NetSession::IgnoreRemoteMessages},
      {SessionReadyMsg::kType, &NetSession::OnSessionReady},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void NetSession::Poll() {
  mJobs.Poll();
  PollStart();
  PollJoin();
  PollAddition();
  if (mPeers) PollHost();
  if (mPeers) PollDepartures();
  DropStrangers();
  DidezeSession::Poll();
}

// What the players here did last, be it to leave, was lost if the old host had already gone.
void NetSession::PollHost() {
  const uint32_t host = DidezeSession::HostMachine();
  if (mState == kJoining || host == 0 || std::exchange(mHostMachine, host) == host) return;
  for (const User* user : GetLocalPlayers()) SendChange(*user, Synchronizable::kSyncAll);
  for (int seat = 0; seat < TheUserMgr->MaxUsers(); ++seat) {
    if (!IsPlayerIdInList(seat)) SendDeparture(seat);
  }
}

void NetSession::PollDepartures() {
  if (mPeers->HasHostLeft() && IsHost()) TakeOver();
  for (const auto& [machine, isLoss] : mPeers->TakeDepartures()) {
    if (isLoss) mLostMachines.insert(machine);
    RemoveClient(machine);
  }
}

// A machine asks for its seats as soon as it is connected. One that never does would stay unseen,
// and might even become the host.
void NetSession::DropStrangers() {
  if (!IsHost()) return mStrangers.clear();
  std::map<uint32_t, int64_t> strangers;
  for (const uint32_t machine : DidezeSession::OtherMachines()) {
    if (HasPlayerOn(machine)) continue;
    const auto known = mStrangers.find(machine);
    int64_t since = known == mStrangers.end() ? SystemMs() : known->second;
    if (SystemMs() - since >= mJoinWaitMs) {
      DidezeSession::Drop(machine);
      since = SystemMs();
    }
    strangers.emplace(machine, since);
  }
  mStrangers = std::move(strangers);
}

void NetSession::TakeOver() {
  // The band has to know its new leader before it hears that the last one has gone.
  Notify(BecameHostMsg(mLocalHost));
  TheSyncStore->Poll();
  if (mState == kLoading && mStartTimeMs) SendMsgToAll(StartGameOnTimeMsg(*mStartTimeMs));
  MigrateHost();
  for (const uint32_t machine : std::exchange(mDepartedMachines, {})) RemoveClient(machine);
}

bool NetSession::IsHost() const {
  return !Disabled() && mState != kJoining && DidezeSession::IsMaster();
}

bool NetSession::IsLocal() const {
  if (Disabled()) return true;
  return IsHost() && std::ranges::all_of(mPlayers, [&](int id) { return IsLocalPlayer(id); });
}

void NetSession::SetBusy(bool busy) {
  if (std::exchange(mBusy, busy) != busy) Notify(SessionBusyMsg());
}

// Hosting

void NetSession::Reset(int hostPlayer, bool async) {
  {
    ScopedValue dropping(mDropping, true);
    Clear();
  }
  mLocalHost = hostPlayer;
  mData = mJoinTarget = {};
  mHasInvited = false;
  SetBusy(true);
  if (async) {
    QueuePeerSession();
  } else {
    HostPeerSession();
  }
  MakeSession(async);
}

void NetSession::QueuePeerSession() {
  mPeerJob = mJobs.QueueJob(std::make_unique<MakeDidezeSessionJob>(*this));
}

void NetSession::HostPeerSession() {
  mDepartedMachines.clear();
  mLostMachines.clear();
  mPeers.reset();
  mPeers = std::make_unique<DidezeSession>(true);
  mHostMachine = DidezeSession::HostMachine();
  for (User* user : GetUserList()) user->SetMachineID(DidezeSession::HostMachine());
}

bool NetSession::OnSessionReady(const SessionReadyMsg& msg) {
  // The failure of a session that is being replaced would pass for that of the new one.
  if (mDropping) return false;
  if (mState == kJoining) {
    ContinueJoin(msg.Success());
    return msg.Success();
  }
  User* host = Net::GetUser(mLocalHost);
  const bool success = msg.Success() && IsHost() && host;
  if (success) {
    AddLocalToSession(*host);
  } else if (!Disabled()) {
    Clear();
  }
  SetBusy(false);
  Notify(SessionReadyMsg(success));
  return success;
}

void NetSession::InviteFriend(const Friend& invited, std::string_view subject,
                              std::string_view body) {
  mHasInvited = true;
  SendInvitation(invited, subject, body);
}

// Ending

void NetSession::CancelWork() {
  ScopedValue dropping(mDropping, true);
  mJobs.CancelAllJobs();
}

void NetSession::CancelPendingWork() {
  mJobs.CancelJob(mPeerJob);
  if (mState == kJoining) CancelJoin();
}

void NetSession::Disconnect(bool remake) {
  CancelPendingWork();
  const std::vector<int> remote = RemotePlayers();
  mPeers.reset();
  for (const int player : remote) ProcessPlayerLeftMsg(PlayerLeftMsg(player));
  if (remake) QueuePeerSession();
}

void NetSession::Clear(bool abandon) {
  if (std::exchange(mAddingHost, std::nullopt)) {
    Notify(AddPlayerResultMsg(false, kNoPlayer, kNoPlayer));
  }
  CancelPendingWork();
  SetBusy(false);
  mStartTimeMs.reset();
  mLoadingMachines.clear();
  if (mState == kInGame) EndSession(mSettings.IsRanked(), abandon);

  const std::vector<int> remote = RemotePlayers();
  mPeers.reset();
  mJoinDeadlineMs.reset();
  mState = kIdle;
  for (const int player : remote) ProcessPlayerLeftMsg(PlayerLeftMsg(player));
  while (!mPlayers.empty()) RemoveLocalPlayer(mPlayers.front());

  DeleteSession();
  if (NetGameData* game = TheNet->GetGameData()) game->Reset();
  for (int seat = 0; seat < TheUserMgr->MaxUsers(); ++seat) Net::GetUser(seat)->Reset();
  mSettings.Clear();
  Notify(SessionDisabledMsg());
}

// Sending

void NetSession::SendMsg(int player, const NetMessage& msg, PacketType type) {
  const User* user = Net::GetUser(player);
  if (user && !Disabled()) TheNetMessenger->DeliverMsg(user->MachineID(), msg, type);
}

void NetSession::SendMsgToAll(const NetMessage& msg, PacketType type) {
  SendToAllClientsExcept(msg, type, User::kNoMachine);
}

void NetSession::SendToAllClientsExcept(const NetMessage& msg, PacketType type, uint32_t except) {
  for (const uint32_t machine : OtherMachines()) {
    if (machine != except) TheNetMessenger->DeliverMsg(machine, msg, type);
  }
}

void NetSession::SendToHost(const NetMessage& msg) {
  if (!Disabled()) TheNetMessenger->DeliverMsg(DidezeSession::HostMachine(), msg, kPacketReliable);
}

void NetSession::IgnoreRemoteMessages() { TheNetMessenger->FlushMessages(); }

bool NetSession::OnSendMsg(int player, const DataArrayPtr& command, PacketType type) {
  SendMsg(player, DataArrayMsg(command), type);
  return true;
}

bool NetSession::OnSendMsgToAll(const DataArrayPtr& command, PacketType type) {
  SendMsgToAll(DataArrayMsg(command), type);
  return true;
}
