#pragma once

#include <vector>

#include "game/menus/panels/TexLoadPanel.h"

class DuviButton;
class RndGroup;
struct ButtonDownMsg;
struct UIComponentFocusChangeMsg;
struct UIComponentSelectMsg;

/// A row of tab buttons over their pages. The focus on a button shows its page, and cancel inside a
/// page comes back to the button and runs "on_exit_tab". Its type lists the tabs:
///
///   (tabs (NAME (allow_select TRUE) (on_focus ...) (on_select ...) (helpbar (...))) ...)
///
/// The scene has "NAME.btn", the page "NAME.grp", and perhaps "select_NAME.grp", which shows while
/// the tab is selected.
class TabInterfacePanel : public TexLoadPanel {
 public:
  OBJ_CLASS_NAME("TabInterfacePanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void Enter() override;

  void ShowTab(int index);
  /// Shows it and runs its "on_focus". -1 stands for the current one.
  void RefreshTab(int index);
  bool IsFocusInsideTab() const;
  bool IsTabSelectable(int index) const;
  String GetCurrentTab() const;
  int CurrentTabIndex() const { return mCurrentTab; }

 private:
  struct TabData {
    String Name() const { return definition->Str(0); }
    bool HasButton(const UIComponent* component) const;
    void SetSelected(bool selected) const;

    DataArrayPtr definition;
    ObjPtr<DuviButton> button;
    ObjPtr<RndGroup> group;
    ObjPtr<RndGroup> selectGroup;
  };

  bool HasTab(int index) const { return index >= 0 && index < std::ssize(mTabs); }
  void RunScript(const DataArray* owner, Symbol name);
  DataNode OnFocus(const UIComponentFocusChangeMsg& msg);
  DataNode OnSelect(const UIComponentSelectMsg& msg);
  DataNode OnButtonDown(const ButtonDownMsg& msg);

  std::vector<TabData> mTabs;
  int mCurrentTab = 0;
};
