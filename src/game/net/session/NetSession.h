#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "engine/obj/MsgSource.h"
#include "game/net/messages/PacketType.h"
#include "game/net/session/JobMgr.h"
#include "game/net/session/MatchmakingSettings.h"
#include "game/net/session/SessionData.h"
#include "game/net/session/SessionEvents.h"

class DidezeSession;
class NetMessage;
class NetSearchResult;
class User;
struct AddPlayerRequestMsg;
struct AddPlayerResponseMsg;
struct BeginLoadingMsg;
struct ChangePlayerMsg;
struct EndGameMsg;
struct FinishedLoadingMsg;
struct Friend;
struct JoinRequestMsg;
struct JoinResponseMsg;
struct NewPlayerMsg;
struct PlayerLeftMsg;
struct StartGameOnTimeMsg;

/// Who plays, on which machine, and how far they have come from the lobby to a running game. The
/// host decides everything and tells the others; outcomes reach the sinks as the messages of
/// SessionEvents.h. Owned by Net; scripts know it as "session".
///
/// A game on one machine is a session that nobody else joins:
///
///   Reset(first player)         ... "session_ready"
///   AddLocalPlayer(each other)      "add_player_result"
///   SetAllLocalReadyStatus(true)    "start_loading"
///   DoneLoading()               ... "sync_start_game"
///   EndGame(result)                 "game_ended", and the players may get ready again
///
/// A player's id is the number of a user's seat. A machine's id is that of its station.
class NetSession : public MsgSource {
 public:
  /// Scripts use these numbers.
  enum State : int { kIdle = 0, kJoining = 1, kLoading = 2, kInGame = 3 };

  static constexpr int kNoPlayer = -1;

  static std::unique_ptr<NetSession> New();
  ~NetSession() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  virtual void Poll();

  // The session as a whole

  /// Ends any session and hosts a new one. Unless `async`, it is ready when this returns.
  void Reset(int hostPlayer, bool async = true);
  /// Ends everything, and leaves the session empty and disabled.
  void Clear(bool abandon = false);
  /// Lets go of the other machines and keeps the players here. `remake` hosts them again.
  void Disconnect(bool remake);
  /// The outcome is a "join_result". False when it is refused at once.
  virtual bool Join(NetSearchResult* result);

  State GetState() const { return mState; }
  /// A disabled session has no station: it keeps its list of players, but sends nothing.
  bool Disabled() const { return mPeers == nullptr; }
  bool IsHost() const;
  /// Whether no other machine takes part.
  bool IsLocal() const;
  /// While busy, the host admits nobody.
  bool IsBusy() const { return mBusy; }
  void SetBusy(bool busy);
  /// The player here who made or joined the session.
  int GetLocalHost() const { return mLocalHost; }

  SessionSettings& Settings() { return mSettings; }
  const SessionSettings& Settings() const { return mSettings; }
  virtual void SetInvitesAllowed(bool allowed) = 0;
  /// Leaves the friend a message that leads to this session. The texts are UTF-8.
  void InviteFriend(const Friend& invited, std::string_view subject, std::string_view body);
  /// Whether anybody has been invited to this session from here.
  bool HasInvited() const { return mHasInvited; }
  /// Tells matchmaking of the settings.
  virtual void UpdateSettings() = 0;
  virtual void OnSetPublic(bool) {}

  // Players

  /// The outcome is an "add_player_result", which on the host comes before this returns.
  void AddLocalPlayer(int player);
  void RemoveLocalPlayer(int player);
  /// Sends the parts of the user's data that `mask` names to the other machines.
  void UpdateUserData(int player, uint32_t mask);
  void SetAllLocalReadyStatus(bool ready);

  bool IsPlayerIdInList(int player) const;
  bool HasPlayer(int player) const { return !Disabled() && IsPlayerIdInList(player); }
  bool IsLocalPlayer(int player) const;
  bool HasLocalPlayer(int player) const { return HasPlayer(player) && IsLocalPlayer(player); }
  bool HasRemotePlayer(int player) const { return HasPlayer(player) && !IsLocalPlayer(player); }
  /// Counts even while disabled.
  int NumPlayers() const { return static_cast<int>(mPlayers.size()); }
  int NumLocalPlayers() const;
  int NumOpenSlots() const;
  /// The lowest free seat, or kNoPlayer.
  int GetNewPlayerID() const;
  /// Both are in the order of arrival, and empty while disabled.
  std::vector<User*> GetUserList() const;
  std::vector<User*> GetLocalPlayers() const;

  // Machines

  bool IsHostMachine(uint32_t machine) const;
  /// Whether it is the host's, or that of the band's leader.
  bool DecidesForAll(uint32_t machine) const;
  bool IsPlayerOf(int player, uint32_t machine) const;
  /// False too when the machine has no player at all.
  bool ArePlayersOf(std::span<const int> players, uint32_t machine) const;
  bool HasPlayerOn(uint32_t machine) const;
  /// Whether the machine fell silent, and did not take its leave.
  bool HasLost(uint32_t machine) const { return mLostMachines.contains(machine); }
  /// The machine has left, and its players with it.
  void RemoveClient(uint32_t machine);

  // A game

  void DoneLoading();
  /// On a client this only asks the host.
  void EndGame(int result, bool arbitrated = false, bool abandon = false);

  // Net messages

  void SendMsg(int player, const NetMessage& msg, PacketType type = kPacketReliable);
  /// Goes once to each other machine that has a player.
  void SendMsgToAll(const NetMessage& msg, PacketType type = kPacketReliable);
  /// Drops all that arrives from now until the next session.
  void IgnoreRemoteMessages();

  /// The session's own messages, once their senders have been checked.
  void OnMsg(const JoinRequestMsg& msg);
  void OnMsg(JoinResponseMsg msg);
  void OnMsg(const NewPlayerMsg& msg);
  void OnMsg(const AddPlayerRequestMsg& msg);
  void OnMsg(const AddPlayerResponseMsg& msg);
  void OnMsg(const PlayerLeftMsg& msg);
  void OnMsg(const ChangePlayerMsg& msg);
  void OnMsg(const BeginLoadingMsg& msg);
  void OnMsg(const FinishedLoadingMsg& msg);
  void OnMsg(const StartGameOnTimeMsg& msg);
  void OnMsg(const EndGameMsg& msg);

 protected:
  NetSession();

  // What the online service hears of. Making and joining both end in a "session_ready" to Handle.
  virtual void MakeSession(bool queued) = 0;
  virtual void SendInvitation(const Friend& invited, std::string_view subject,
                              std::string_view body) = 0;
  virtual void DeleteSession() = 0;
  virtual void CancelJoin() = 0;
  virtual void FinishJoin(const JoinResponseMsg& response) = 0;
  virtual void RegisterArbitration() = 0;
  virtual void StartSession();
  virtual void EndSession(bool arbitrated, bool abandon);

  /// This machine, which had joined the session, is its host from now on.
  virtual void MigrateHost() = 0;

  JobMgr& Jobs() { return mJobs; }
  /// For a subclass as it dies, while the jobs can still report to it. Nothing comes of that.
  void CancelWork();
  SessionData& Data() { return mData; }
  const SessionData& JoinTarget() const { return mJoinTarget; }

 private:
  class MakeDidezeSessionJob;

  struct Refusal {
    JoinResponseError error = kJoinSuccess;
    int custom = -1;
  };

  void Notify(const Message& msg) { MsgSource::Handle(msg, false); }
  bool OnSessionReady(const SessionReadyMsg& msg);
  bool OnEndGame(DataArray* msg);
  bool OnSendMsg(int player, const DataArrayPtr& command, PacketType type);
  bool OnSendMsgToAll(const DataArrayPtr& command, PacketType type);

  void HostPeerSession();
  void QueuePeerSession();
  void CancelPendingWork();
  void PollHost();
  void PollDepartures();
  void DropStrangers();
  void TakeOver();

  void SendToHost(const NetMessage& msg);
  void SendChange(const User& user, uint32_t mask);
  void SendDeparture(int player);
  void SendToAllClientsExcept(const NetMessage& msg, PacketType type, uint32_t except);
  std::vector<int> RemotePlayers() const;
  /// Those that have players, in the order of arrival.
  std::vector<uint32_t> OtherMachines() const;

  void AddLocalToSession(User& user);
  void AddRemoteToSession(User& user);
  void AdmitRemotePlayer(User& user, uint32_t machine);
  void ProcessPlayerLeftMsg(const PlayerLeftMsg& msg);

  std::optional<Refusal> CheckJoinableHelper(int count, const NetBlob& authentication) const;
  std::vector<User*> LoadJoiners(const JoinRequestMsg& request) const;
  void AcceptRequest(const JoinRequestMsg& request, const std::vector<User*>& seats);
  void DenyRequest(Refusal refusal);
  void UpdateSyncStore(const User& user);
  void ContinueJoin(bool connected);
  void PollJoin();
  void PollAddition();
  bool SeatsAllPlayers(const JoinResponseMsg& response) const;
  void TakeSeats(JoinResponseMsg& response);

  void CheckAllReady();
  void PopulateLoadingList();
  void SetDoneLoading(uint32_t machine);
  void CheckAllLoaded();
  void PollStart();

  State mState = kIdle;
  bool mBusy = false;
  std::unique_ptr<DidezeSession> mPeers;  ///< Null while disabled.
  int mPeerJob = Job::kNone;
  bool mDropping = false;  ///< While the session is destroyed, or cleared to make way for another.
  SessionSettings mSettings{*this};

  std::vector<int> mPlayers;
  int mLocalHost = kNoPlayer;
  std::optional<uint32_t> mAddingHost;  ///< The machine whose answer another player here awaits.

  SessionData mData;
  bool mHasInvited = false;
  SessionData mJoinTarget;
  uint32_t mJoinedHost = 0;  ///< The machine that has been asked.
  int mJoinWaitMs = 0;
  std::optional<int64_t> mJoinDeadlineMs;  ///< On the system's clock.

  uint32_t mHostMachine = 0;  ///< Whom the players here have told all about themselves.
  /// Those whose players this machine still lists, since another is the host.
  std::vector<uint32_t> mDepartedMachines;
  std::set<uint32_t> mLostMachines;
  /// On the host: since when each machine without a player has been here, on the system's clock.
  std::map<uint32_t, int64_t> mStrangers;

  std::set<uint32_t> mLoadingMachines;
  int mGameStartDelayMs = 0;
  std::optional<uint64_t> mStartTimeMs;  ///< On the session's clock.

  JobMgr mJobs{this};
};

extern NetSession* TheNetSession;
