#pragma once

#include "engine/obj/ObjPtr.h"

class UIPanel;
struct ButtonDownMsg;

/// The panels that are shown together, one of which takes the input. Scripts make screens in the
/// main directory and describe them by their type definition; TheUI moves between them.
class UIScreen : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("UIScreen")

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;

  /// These two take and release a load hold on each panel.
  virtual void LoadPanels();
  virtual void UnloadPanels();
  /// Finishes the loads that are ready, and returns whether that is all of them.
  bool CheckIsLoaded();
  bool IsLoaded() const;
  bool AllPanelsDown() const;

  /// Also releases the panels of `from`, which may be null.
  virtual void Enter(UIScreen* from);
  virtual bool Entering();
  /// Also starts to load `to`, which may be null. The panels that it shares stay up.
  virtual void Exit(UIScreen* to);
  virtual bool Exiting();
  void ReenterScreen();

  virtual void Poll();
  virtual void Draw();
  bool Showing() const { return mShowing; }
  void SetShowing(bool showing) { mShowing = showing; }

  const ObjPtrList<UIPanel>& Panels() const { return mPanels; }
  bool HasPanel(UIPanel* panel) const;
  virtual UIPanel* FocusPanel() { return mFocusPanel; }
  void SetFocusPanel(UIPanel* panel);
  virtual bool InComponentSelect() const;

 private:
  void OnForEachPanel(DataArray* msg);
  void GoBackOnCancel(const ButtonDownMsg& msg);

  ObjPtrList<UIPanel> mPanels{this};
  ObjPtr<UIPanel> mFocusPanel{this};
  DataArrayPtr mBack;  ///< The entry "back", evaluated each time it is needed.
  bool mClearVram = false;
  bool mShowing = true;
};
