#pragma once

#include "engine/obj/Object.h"
#include "engine/os/input/JoypadData.h"

class UIComponent;
class User;

/// The mix-in of widgets that scroll through values. With "select_to_scroll", the player confirms
/// to start scrolling, and then confirms again to keep the new value or cancels to restore the old.
class ScrollSelect {
 public:
  virtual ~ScrollSelect() = default;

  virtual DataNode Handle(DataArray* msg, bool warn);
  virtual bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  bool SelectToScroll() const { return mSelectToScroll; }
  void SetSelectToScroll(bool select) { mSelectToScroll = select; }
  bool IsScrollSelected() const { return mStoredValue != kNoValue; }
  /// Begins a scroll selection.
  void Store() { mStoredValue = SelectedAux(); }
  /// Ends it, and the new value stays.
  void Reset() { mStoredValue = kNoValue; }

  bool CanScroll() const { return !mSelectToScroll || IsScrollSelected(); }
  /// Whether the press must be kept from moving the focus.
  bool CatchNavAction(JoypadAction action) const;
  /// The component's state, or "selected" during a scroll selection.
  Symbol DrawState(const UIComponent* component) const;

  /// What confirming and cancelling do. Each returns whether it took the press.
  bool SelectScrollSelect(UIComponent* component, User* user);
  bool RevertScrollSelect(UIComponent* component, User* user);

 protected:
  /// The widget's value.
  virtual int SelectedAux() const = 0;
  virtual void SetSelectedAux(int value) = 0;

 private:
  static constexpr int kNoValue = -1;

  bool mSelectToScroll = false;
  int mStoredValue = kNoValue;
};
