#pragma once

#include "engine/system/Symbol.h"

class DataArray;

/// What the session, the online service and the game ask of the front end, which implements this.
/// Messages from other machines can arrive before it has started and after it has stopped. The base
/// class takes them then: it shows nothing and hears nothing.
class FrontEnd {
 public:
  virtual ~FrontEnd();

  /// The modal event that is showing, or the empty symbol.
  virtual Symbol CurrentEvent() const { return {}; }
  bool HasEvent() const { return !CurrentEvent().Null(); }
  /// The event is dropped if the screen or the current event refuses it.
  virtual void TriggerEvent(Symbol /*event*/, DataArray* /*init*/ = nullptr) {}

  /// Whether the players are on their way to a session that invited them.
  virtual bool IsInviteAccepted() const { return false; }
  virtual void ClearAcceptedInvite() {}

  /// A session starts afresh: nothing holds the screens or the input to the last one.
  virtual void ForgetSession() {}
  /// Only those who play here may use the menus.
  virtual void LimitInputToParticipants() {}
  /// Updates the lobby if it is the current screen.
  virtual void RefreshLobby() {}
  /// Shows a notice that a member of the band was turned away.
  virtual void ReportMemberJoinFailed() {}
};

/// Never null. A front end takes this place for as long as it lives.
extern FrontEnd* TheFrontEnd;
