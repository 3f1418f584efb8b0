#pragma once

#include <memory>

#include "engine/obj/ObjectDir.h"

class DirLoader;
class PanelDir;
class UIComponent;

/// A part of a screen: it loads one scene while any screen holds it, and enters, polls and draws
/// that scene. Scripts make panels in the main directory. Each step runs the type's handler of the
/// same name, and a subclass extends the steps.
class UIPanel : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("UIPanel")

  enum State : int {
    kUnloaded = 0,
    kUp = 1,    ///< Entered.
    kDown = 2,  ///< Loaded and not entered.
  };

  UIPanel();
  /// Drops the scene. A subclass's Unload is not reached from here.
  ~UIPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  /// The scene, while there is one.
  ObjectDir* DataDir() override;

  State GetState() const { return mState; }
  bool IsUp() const { return mState == kUp; }

  // Loading. The first hold calls Load and the last release Unload.

  void CheckLoad();
  void CheckUnload();
  /// Calls FinishLoad as soon as IsLoaded, and returns whether that has happened.
  bool CheckIsLoaded();
  int NumLoadHolds() const { return mLoadHolds; }

  using Vtn::Object::Load;
  virtual void Load();
  /// Takes the scene once its loader has finished.
  virtual bool IsLoaded();
  virtual void FinishLoad();
  virtual void Unload();

  /// Null before the load has finished, and for a panel that has no scene.
  PanelDir* LoadedDir() const { return mDir; }
  /// Null without a scene too. If the scene lacks a `required` object, that is reported.
  template <class T>
  T* FindInScene(std::string_view name, bool required = true) const {
    auto* scene = dynamic_cast<ObjectDir*>(mDir.Target());
    return scene ? scene->Find<T>(name, required) : nullptr;
  }
  /// The panel deletes the scene when it unloads, unless it is taken back first. A `shared` one is
  /// entered, polled and drawn by somebody else.
  void SetLoadedDir(PanelDir* dir, bool shared);
  void UnsetLoadedDir() { SetLoadedDir(nullptr, false); }

  // Showing

  virtual void Enter();
  virtual bool Entering();
  virtual void Exit();
  virtual bool Exiting();
  virtual void Poll();
  virtual void Draw();

  /// Its screen does not poll a paused panel.
  bool Paused() const { return mPaused; }
  virtual void SetPaused(bool paused) { mPaused = paused; }
  bool Showing() const { return mShowing; }
  void SetShowing(bool showing) { mShowing = showing; }
  /// Whether it exits even when the next screen has it too.
  bool ForceExit() const { return mForceExit; }
  bool HomeMenuAllowed() const { return mHomeMenuAllowed; }

  // Focus

  virtual void FocusIn() {}
  virtual void FocusOut() {}
  UIComponent* FocusComponent() const;
  void SetFocusComponent(UIComponent* component);
  /// The next entry leaves the focus where the scene has it.
  void ForgetFocus() { mFocusName.clear(); }

 private:
  /// The scene, unless it is shared.
  PanelDir* OwnDir() const { return mDirShared ? nullptr : mDir.Get(); }
  void StartLoader(const DataArray* file);
  void TakeScene();
  void DropScene();
  void OnLoad(std::optional<bool> atOnce);

  State mState = kUnloaded;
  int mLoadHolds = 0;
  std::unique_ptr<DirLoader> mLoader;
  ObjPtr<PanelDir> mDir{this};  ///< Owned, though whoever lent it may delete it first.
  bool mDirShared = false;
  String mFocusName;  ///< The component that gets the focus on entering.
  bool mPaused = false;
  bool mShowing = true;
  bool mForceExit = false;
  bool mHomeMenuAllowed = false;
};
