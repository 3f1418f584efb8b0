#pragma once

#include <vector>

#include "game/menus/shell/DuviScreen.h"

class PanelDir;
class UIComponentMsg;
class User;
struct UIComponentFocusChangeMsg;

/// A screen on which each player works in a slot of its own, with a focus of its own:
///
///   (player_panels
///     (panel "name")                      ; whose scene holds the directories slot0, slot1 ...
///     (slots guitar drum ...)
///     (type (player_num ...) ...)         ; the handlers of every slot
///     (options (name (handler ...) ...))) ; those that come first while a slot is in that option
///
/// A slot says whose it is ("player_num", -1 while free), which option it should be in
/// ("current_option"), whether a player may claim it ("allow_button_msg") and "is_ready".
class MultiFocusScreen : public DuviScreen {
 public:
  OBJ_CLASS_NAME("MultiFocusScreen")

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void UnloadPanels() override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;
  void Poll() override;

  bool AllReady();

 private:
  /// A copy, since a slot's script may leave the screen.
  ObjPtrList<PanelDir> Slots() const { return mSlots; }
  std::vector<PanelDir*> SlotsOf(int player) const;
  void AddSlot(PanelDir& slot, int number, const DataArray& config);

  DataNode OptionHandle(PanelDir& slot, DataArray* msg);
  DataNode Update(PanelDir& slot);
  void ExportAll(DataArray* msg);
  DataNode ExportToPlayer(DataArray* msg, int player);
  DataNode ExportButtonDown(const ButtonDownMsg& msg);

  DataNode OnComponentMsg(const UIComponentMsg& msg);
  DataNode OnComponentFocus(const UIComponentFocusChangeMsg& msg);
  DataNode OnRemotePlayersChanged();
  bool OnNetComponentFocus(DataArray* msg);
  DataNode OnNetComponentSelect(User* user, const String& name);
  bool OnNetComponentScroll(User* user, const String& name, int position, int firstShowing);
  DataNode OnShowChar(int player);
  bool OnExportAll(const DataNode& message);
  DataNode OnUpdate(const DataNode& playerOrSlot);

  DataArrayPtr mOptions;
  ObjPtrList<PanelDir> mSlots{this};
};
