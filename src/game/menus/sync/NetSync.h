#pragma once

#include <array>
#include <memory>
#include <span>

#include "engine/obj/ObjPtr.h"
#include "game/band/users/NetUIState.h"

class LockStepMgr;
class UIComponent;
class UIScreen;
struct StartTransitionMsg;
struct UIComponentFocusChangeMsg;
struct UIComponentScrollMsg;
struct UIComponentSelectMsg;

/// Moves the front ends of a session together. The leader's machine decides each change of screen,
/// and all hold the new screen until every player has loaded it; focus, selections and scrolling
/// are mirrored too. The front end's root passes it the interface's messages, and scripts know it
/// as "net_sync". Without a leader, or while it is not enabled, it leaves requests to the UI.
class NetSync : public Vtn::Object {
 public:
  /// What a player's machine owes before the running transition may finish.
  enum WaitType : int {
    kNotWaiting = 0,
    kWaitForLoad = 1,
    kWaitForComplete = 2,  ///< For a pop to the bottom screen, where nothing loads.
  };

  /// After GameInit and before UIManager::Init.
  static void Init();
  static void Terminate();

  ~NetSync() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  void Poll();

  // The state of the players here

  void SetUIState(NetUIState state);
  NetUIState GetUIState() const;
  void Enable() { SetUIState(kNetUIEnabled); }
  void Disable() { SetUIState(kNetUIDisabled); }
  /// Also stops waiting for the others, who may never answer, and for a chance to follow them.
  void Leave();
  bool IsEnabled() const { return GetUIState() == kNetUIEnabled; }
  /// Asks about the players of all machines.
  bool AllUsersReady() const;

  /// Whether the front end has left the session's flow of screens; the property "ui_disabled".
  bool IsUIDisabled() const { return mUIDisabled; }
  /// Leaves that flow for `screen`. False when the screen has to wait.
  bool DisableAndGoto(UIScreen* screen);

  // Transitions

  bool IsBlockingTransition() const;
  bool HasDestinationScreen() const { return mDestination != nullptr; }
  bool IsForcedTransitionActive() const { return mForcedTransition; }
  /// Whether the screens forbid a transition while that modal event, or none, is showing.
  bool IsBlockingEvent(Symbol event) const;

  /// Goes to `screen`, at the bottom of the push stack for `depth` 0 and above it otherwise. False
  /// when that cannot start yet; it is then tried again every frame.
  bool AttemptTransition(UIScreen* screen, int depth);
  void SyncScreen(UIScreen* screen, int depth);
  void ForceResetScreen(UIScreen* screen);

  void SetWaiting(int player, WaitType type);
  /// On the leader's machine: releases everybody if nobody is left to wait for.
  void CheckNetAllComplete();
  /// The same for the other machines only. This one goes on by itself in the next poll.
  bool TellIfAllComplete();

  // What other machines send

  void HandleNetTransitionMsg(const StartTransitionMsg& msg);
  void OnLocalTransitionComplete(std::span<const int> players);
  void OnAllTransitionComplete();

  /// `player` is -1 for nobody in particular.
  void SendNetFocus(int player, UIComponent* component);

 private:
  static constexpr int kMaxPlayers = 4;

  NetSync();

  /// `Request` is the net message that carries the script's request to the other machines.
  template <class Request>
  DataNode OnTransition(DataArray* msg);
  /// The answer to a request that is not to be carried out here.
  std::optional<DataNode> Decline(bool knownToUI, bool forced) const;
  /// Carries out a request here, and has the other machines follow.
  void Lead(const StartTransitionMsg& request, DataArray* msg, bool knownToUI);
  void SendTransitionMsg(const StartTransitionMsg& msg);
  void StartNetWaiting(WaitType type, bool force);
  /// Whether a player here has yet to report that.
  bool OwesReport(WaitType type) const;
  void SendNetTransitionComplete();
  DataNode OnTransitionComplete();
  /// The session is over, or its leader has gone, to whom the others reported.
  bool StopWaiting();
  bool OnSessionBusy();

  DataNode OnComponentFocus(const UIComponentFocusChangeMsg& msg);
  DataNode OnComponentSelect(const UIComponentSelectMsg& msg);
  DataNode OnComponentScroll(const UIComponentScrollMsg& msg);

  // Each is cleared while a message is handed back to the UI, which offers it here again.
  bool mIntercepts = true;
  bool mRelaysSelect = true;

  std::array<WaitType, kMaxPlayers> mWaits{};
  ObjPtr<UIScreen> mDestination{this};
  int mDestinationDepth = -1;
  bool mUIDisabled = false;
  bool mForcedTransition = false;
  bool mSessionBusy = false;
  std::unique_ptr<LockStepMgr> mLockStep;
};

extern NetSync* TheNetSync;
