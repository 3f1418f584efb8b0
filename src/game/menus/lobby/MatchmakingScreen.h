#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "game/menus/save/AutoloadScreen.h"

class MatchmakingSlot;
class UIComponentMsg;
class User;
struct AddLocalUserResultMsg;
struct UIComponentFocusChangeMsg;

/// The lobby, where the players of this machine and of others take their places in the band and
/// choose their characters. Each place is a MatchmakingSlot:
///
///   (player_panels
///     (panel "name")                      ; whose scene holds the directories slot0, slot1 ...
///     (slots (guitar drum ...))           ; evaluated on entering
///     (type (player_num ...) ...)         ; the script type of every slot
///     (options (name (handler ...) ...))) ; those that come first while a slot is in that option
///
/// Its own script hears "update", "on_start", "on_confirm_back" and "on_confirm_abandon".
class MatchmakingScreen : public AutoloadScreen {
 public:
  OBJ_CLASS_NAME("MatchmakingScreen")

  MatchmakingScreen();
  ~MatchmakingScreen() override;

  /// The triggers and the right stick mean nothing here.
  static bool IsMenuButton(JoypadButton button);

  DataNode Handle(DataArray* msg, bool warn) override;
  void UnloadPanels() override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;
  void Poll() override;

  /// Null for a number that no slot has.
  MatchmakingSlot* GetSlotObj(int slot) const;
  void UpdateAll();
  /// In a duel, both sides are for that kind of controller.
  void UpdateH2hSlotNames(ControllerType type);

  bool IsEveryoneReady();
  bool IsFull() const;
  bool IsSessionBusy() const;
  bool IsSearching() const;

  /// Asks the script first, if anybody here has a slot.
  void GoBack();

 private:
  void EnterSlots();
  MatchmakingSlot* FindOrAddSlot(int number);
  /// Those that say that they are the player's.
  std::vector<MatchmakingSlot*> SlotsOf(int player) const;
  bool IsEveryLocalSlotReady() const;
  bool IsSettled() const;
  void UpdateHelpbar();
  bool OnUpdate(const DataNode& playerOrSlot);

  // Passing messages on

  DataNode OptionHandle(MatchmakingSlot& slot, DataArray* msg);
  void ExportAll(DataArray* msg);
  bool OnExportAll(const DataNode& message);
  /// Passes nothing on during a transition.
  DataNode ExportToPlayer(DataArray* msg, int player);
  DataNode DoExportToPlayer(DataArray* msg, int player);
  DataNode OnShowChar(int player);

  // Input

  DataNode OnButtonDown(ButtonDownMsg msg);
  /// Whether the keyboard, on which nobody plays, can do no more than speak for those who do.
  bool IsForLeader(const ButtonDownMsg& msg) const;
  DataNode OnBarePadDown(const ButtonDownMsg& msg);
  DataNode ExportButtonDown(const ButtonDownMsg& msg, const DuviUser& user);
  DataNode OnComponentMsg(const UIComponentMsg& msg);
  DataNode OnComponentFocus(const UIComponentFocusChangeMsg& msg);
  bool OnNetComponentFocus(DataArray* msg);
  DataNode OnNetComponentSelect(User* user, const String& name);
  DataNode OnNetComponentScroll(User* user, const String& name, int selected, int firstShowing);

  // The session

  DataNode OnTransitionComplete();
  void VerifySlots();
  void AutoJoinProcessNext();
  /// False if no slot takes it.
  bool AutoJoin(int pad);
  void OnAddLocalUserResult(const AddLocalUserResultMsg& msg);
  DataNode OnRemotePlayerLeft(int player);
  DataNode OnSigninChanged();
  DataNode OnSessionBusy();
  void AbandonSession();
  void RemovePlayers(const std::vector<int>& slots);

  std::vector<std::unique_ptr<MatchmakingSlot>> mSlots;  ///< By number.
  std::deque<int> mAutoJoinPads;
  std::optional<int> mAutoJoinSlot;  ///< While its user is being added.
  bool mReportsAutoJoin = false;
  bool mAbandonPending = false;
};
