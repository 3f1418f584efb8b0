#pragma once

#include <optional>
#include <vector>

#include "engine/obj/MsgSource.h"
#include "engine/ui/UIManager.h"
#include "game/band/session/EventReasons.h"
#include "game/band/session/FrontEnd.h"

class ContentLoadingPanel;
class EventDialogPanel;
class HelpBarPanel;
class NetworkBusyPanel;
class PassiveMessagesPanel;
struct NewRemotePlayerMsg;
struct RemotePlayerLeftMsg;
struct SigninChangedMsg;

/// A band event begins: its definition, and the message for its "init" handler.
struct DuviEventStartMsg : Message {
  static constexpr char kType[] = "duvi_event_start";
  explicit DuviEventStartMsg(DataArray* msg) : Message(msg) {}
  DuviEventStartMsg(DataArray* definition, DataArray* init) : Message(kType, definition, init) {}

  /// Null for an event that is not defined.
  DataArray* Definition() const { return (*this)[0].LiteralArray(); }
  DataArray* InitMsg() const { return (*this)[1].LiteralArray(); }
};

struct DuviEventDismissMsg : Message {
  static constexpr char kType[] = "duvi_event_dismiss";
  explicit DuviEventDismissMsg(DataArray* msg) : Message(msg) {}
  DuviEventDismissMsg() : Message(kType) {}
};

/// The root of the front end, which scripts know as "duvi_ui". It runs the UI manager and the
/// overlay panels above it, and is the manager's sink: what it does not take of the interface's
/// messages goes on to screen sync and the input gate.
///
/// It also keeps the band event: a modal dialog, defined under "ui" "duvi_ui" "events", that holds
/// all input until it is dismissed. There is one at a time, and no queue.
class DuviUI : public UISink, public MsgSource, public FrontEnd {
 public:
  /// Makes TheDuviUI, after the net layer and before the input gate.
  static void Init();
  static void Terminate();

  DuviUI();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  bool IsBlockingTransition() override;

  void Poll();
  void Draw();

  // Overlays

  /// Finds them in the main directory, the first time that it is called.
  void InitPanels();
  // Each is null until then, and when it is missing.
  HelpBarPanel* HelpBar() const;
  EventDialogPanel* EventDialog() const;
  UIPanel* FxPanel() const { return mFx; }

  // Band events

  void TriggerEvent(Symbol eventName, DataArray* initMsg = nullptr) override;
  void DismissEvent();
  Symbol CurrentEvent() const override;
  /// Whether the current screen lets an event be seen.
  bool ShowEvent() const;
  void HideEvent() { mEventHidden = true; }

  /// Breaks up a tour with another machine's band, once nobody here holds a copy of that band.
  void TriggerDisbandIfNecessary(bool leaderLeft, bool signedOut);
  void ResetDisband() { mLastDisbandError = "error_abandoned"; }

  // What the rest of the game asks

  bool IsInviteAccepted() const override { return mInviteAccepted; }
  void ClearAcceptedInvite() override { mInviteAccepted = false; }
  void ForgetSession() override;
  void LimitInputToParticipants() override;
  void RefreshLobby() override;
  void ReportMemberJoinFailed() override;

 private:
  struct PostponedEvent {
    Symbol name;
    DataArrayPtr init;
  };

  void PollFx();
  void DrawEventDialog();
  bool AllowsEvent(Symbol eventName) const;
  /// Keeps bad news until the band has played its set and seen the results. False at other times.
  bool Postpone(Symbol eventName, DataArray* initMsg);
  void TriggerPostponedEvent();
  void CheckDevicesAfterDismissal();
  void Disband(DisbandReason reason) { TriggerEvent("disband", Message("init", reason)); }
  bool IsOfLostBand(int player) const;
  void DisbandAfterSet(DisbandReason reason);

  DataNode OnTransitionComplete(DataArray* msg);
  bool OnBecameHost(int player);
  bool OnNewRemotePlayer(const NewRemotePlayerMsg& msg);
  bool OnRemotePlayerLeft(const RemotePlayerLeftMsg& msg);
  bool OnSigninChanged(const SigninChangedMsg& msg);
  bool OnConnectionStatusChanged(bool connected);
  bool OnDiskError();
  bool OnInviteAccepted(DataArray* msg);
  bool OnContentFileReadFailed(const String& file, bool hasFile);

  DataArrayPtr mEvent;  ///< The current event's definition.
  /// The first that still holds after the set is told.
  std::vector<PostponedEvent> mPostponedEvents;
  bool mEventHidden = false;
  bool mDialogDrawn = false;
  bool mForwardsTransition = true;  ///< Cleared while TheUI offers the message here again.

  bool mInviteAccepted = false;
  bool mHandleRemotePlayerLeft = true;
  std::optional<int64_t> mBecameHostMs;
  uint32_t mLastLeadersMachine = 0;
  Symbol mLastDisbandError = "error_abandoned";

  bool mPanelsResolved = false;
  ObjPtr<UIPanel> mFx{this};
  ObjPtr<HelpBarPanel> mHelpBar{this};
  ObjPtr<EventDialogPanel> mEventDialog{this};
  ObjPtr<NetworkBusyPanel> mNetworkBusy{this};
  ObjPtr<ContentLoadingPanel> mContentLoading{this};
  ObjPtr<PassiveMessagesPanel> mPassiveMessages{this};
};

extern DuviUI* TheDuviUI;
