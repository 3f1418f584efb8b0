#pragma once

#include <memory>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Message.h"
#include "engine/ui/UIPanel.h"

class CharData;
class DuviUser;
struct JoinResultMsg;

/// Takes one user into another machine's session: it makes a session for the user here, and then
/// searches, or follows an invitation.
///
/// Its script answers "manual_retry", "save_user_settings", "join_invited_session",
/// "force_non_leader" and "advance_when_joined". It carries out "check_disconnect", "advance",
/// "exit_due_to_error", "enable_retry", "matchmaker_update" and "set_presence" with a token.
class SessionFindingPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("SessionFindingPanel")

  SessionFindingPanel();
  ~SessionFindingPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;

 private:
  bool Asks(Symbol question) { return Handle(Message(question), false).Bool(); }
  void Tell(Symbol command) { Handle(Message(command), false); }
  void SetPresence(Symbol token) { Handle(Message("set_presence", token), false); }

  void SetJoiningUser(DuviUser* user);
  void SetJoiningPadsFromSession();
  void SetSessionMgrAutoJoinCandidates() const;

  void StartBuildingSession();
  void OnSessionBuilt(bool success);
  void StartSearching();
  void JoinInvite();
  void OnJoinResult(const JoinResultMsg& msg);
  void OnProcessedJoinRequest(bool accepted);

  ObjPtr<DuviUser> mUser{this};
  std::vector<int> mPads;
  // Making the session resets the user.
  std::shared_ptr<CharData> mChar;
  TrackType mPart = kTrackNone;
};
