#pragma once

#include <vector>

#include "engine/os/input/JoypadData.h"
#include "engine/rnd/scene/RndDir.h"

class UIComponent;
class UITrigger;
struct ButtonDownMsg;

/// While false, moving a scene's focus does not send "component_focus".
extern bool gSendFocusMsg;

/// The scene of a panel. It keeps one of its components focused and moves the focus by the
/// controller, draws with the interface's camera and lighting unless it has its own, and tells its
/// triggers when it enters and exits. Its panel owns it.
class PanelDir : public RndDir {
 public:
  OBJ_CLASS_NAME("PanelDir")

  /// Whether a component takes the focus as it is enabled.
  enum RequestFocus : int { kNoFocus = 0, kFocusIfNone = 1, kAlwaysFocus = 2 };

  PanelDir();
  ~PanelDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;

  void DrawShowing() override;
  /// Its own camera, or else the interface's.
  RndCam* CamOverride() override;
  RndCam* Cam() const { return mCam; }
  void SetCam(RndCam* cam);
  /// Whether drawing it ends the world, so that it lies over the post-processing.
  bool CanEndWorld() const { return mCanEndWorld; }

  void Enter() override;
  void Exit() override;
  /// These two hold a screen's transition up.
  virtual bool Entering();
  virtual bool Exiting();

  // Components

  /// Those of the subdirectories too.
  const ObjPtrList<UIComponent>& Components() const { return mComponents; }
  /// Null when there is none of that name, which is not reported.
  virtual UIComponent* FindComponent(std::string_view name);
  virtual UIComponent* FocusComponent() { return mFocusComponent; }
  virtual void SetFocusComponent(UIComponent* component);
  void EnableComponent(UIComponent* component, RequestFocus request);
  /// If it has the focus, that moves on by `action`; with none, down or else up.
  void DisableComponent(UIComponent* component, JoypadAction action);

  /// Moves the focus to the next enabled component that way, and returns whether there was one.
  bool PanelNav(JoypadAction action, JoypadButton button, Symbol controllerType);
  /// The neighbour that way, or null.
  UIComponent* ComponentNav(UIComponent* component, JoypadAction action, JoypadButton button,
                            Symbol controllerType) const;

 protected:
  void RemovingObject(Vtn::Object* object) override;

 private:
  DataNode OnMsg(const ButtonDownMsg& msg);
  void OnEnable(DataArray* msg);
  void OnDisable(DataArray* msg);
  void SendTransition(Symbol always, Symbol forward, Symbol back);
  bool TriggersBlock() const;

  ObjPtr<RndCam> mCam{this};
  bool mCanEndWorld = true;
  ObjPtrList<UIComponent> mComponents{this};
  ObjPtrList<UITrigger> mTriggers{this};
  ObjPtr<UIComponent> mFocusComponent{this};

  // For an editor, which shows other scenes behind and in front of this one.
  std::vector<FilePath> mBackFiles;
  std::vector<FilePath> mFrontFiles;
  bool mEditing = false;

  int mLoadRev = 0;
};
