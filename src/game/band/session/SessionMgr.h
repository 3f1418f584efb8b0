#pragma once

#include <memory>
#include <vector>

#include "engine/obj/Message.h"
#include "engine/obj/MsgSource.h"

class DuviUser;
class Matchmaker;
class RemotePlayersProvider;
class SessionPlayersProvider;
struct AddPlayerResultMsg;
struct SessionReadyMsg;
struct SigninChangedMsg;

/// Sent before the change, so the manager still names the old leader. Either number may be -1.
struct LocalLeaderChangedMsg : Message {
  static constexpr char kType[] = "local_leader_changed_msg";
  using Message::Message;
  LocalLeaderChangedMsg(int oldLeader, int newLeader) : Message(kType, oldLeader, newLeader) {}
};

/// The answer to SessionMgr::AddLocalUser: (success, the user or 0).
struct AddLocalUserResultMsg : Message {
  static constexpr char kType[] = "add_local_user_result_msg";
  using Message::Message;
  bool Success() const { return Data()->Bool(2); }
};

/// A session has been made for that player, and for any others who were in the last one.
struct SessionReadyCompleteMsg : Message {
  static constexpr char kType[] = "session_ready_complete_msg";
  using Message::Message;
  explicit SessionReadyCompleteMsg(int player) : Message(kType, player) {}
  int PlayerNum() const { return Data()->Int(2); }
};

/// The front end's view of who takes part here. It adds users to the session, making it for the
/// first; makes it again for those who stay when its host leaves; and knows the band's leader.
/// Scripts know it as "session_mgr".
class SessionMgr : public MsgSource {
 public:
  static constexpr int kNoLeader = -1;

  /// For MetaPanel::Init, once the game mode exists.
  static void Init();
  static void Terminate();

  ~SessionMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll();

  /// The outcome is an "add_local_user_result_msg". For the first user that takes a few frames,
  /// which "wait_for_session" announces, and anybody else is refused meanwhile.
  void AddLocalUser(DuviUser* user);
  void RemoveLocalPlayer(int player);

  int GetLeaderNum() const { return mLeaderNum; }
  /// Null without a leader.
  DuviUser* GetLeaderUser() const;
  bool IsLeaderLocal() const;
  /// Whether the leader plays there or, without a leader, whether it is the host.
  bool IsLeadingMachine(uint32_t machine) const;
  /// A number that is no user's counts as kNoLeader.
  void SetLeaderNum(int player);
  void ClearLeaderNum() { SetLeaderNum(kNoLeader); }
  /// On tour, makes sure that a band on this machine alone has a leader.
  void UpdateDuviLeader();

  const std::vector<int>& GetPossibleAutoJoinPads() const { return mAutoJoinPads; }
  void SetPossibleAutoJoinPads(const std::vector<int>& pads) { mAutoJoinPads = pads; }
  bool HasPossibleAutoJoinPads() const { return !mAutoJoinPads.empty(); }
  void ClearPossibleAutoJoinPads() { mAutoJoinPads.clear(); }

  Matchmaker& GetMatchmaker() const { return *mMatchmaker; }

 private:
  struct SavePlayer;

  SessionMgr();

  void MakeSessionFor(const SavePlayer& player, bool readding);
  void RemakeSessionWithout(int host);
  std::vector<SavePlayer> SaveOthers(int host) const;
  void ReaddPlayers(const SavePlayer& first);
  void FinishFirstJoin(const SavePlayer& first);
  void ReportResult(DuviUser* added);
  void ChooseLeader(const DuviUser& host);
  /// Waits for the session's `answer`.
  void StartJoining(const SavePlayer& player, Symbol answer);
  /// Ends the wait for the session's answer, and gives whom it was for.
  SavePlayer StopJoining();

  DataNode OnSessionReady(const SessionReadyMsg& msg);
  DataNode OnAddPlayerResult(const AddPlayerResultMsg& msg);
  DataNode OnSigninChanged(const SigninChangedMsg& msg);

  std::unique_ptr<SavePlayer> mJoining;  ///< Null unless the session is being waited for.
  bool mReadding = false;
  std::vector<SavePlayer> mSavedPlayers;  ///< Those who follow mJoining into a remade session.
  std::unique_ptr<Matchmaker> mMatchmaker;
  std::unique_ptr<RemotePlayersProvider> mRemotePlayers;
  std::unique_ptr<SessionPlayersProvider> mSessionPlayers;
  std::vector<int> mAutoJoinPads;
  int mLeaderNum = kNoLeader;
};

extern SessionMgr* TheSessionMgr;
