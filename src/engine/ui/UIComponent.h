#pragma once

#include <memory>

#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndDir;
class UIResource;
class UIScreen;
class User;

/// The base of widgets. It has a state, two neighbours for the focus to move to, and the resource
/// that its class or type is drawn with. It lives in a panel's scene.
///
/// A subclass reads its record in PreLoad and PostLoad, copies its members in CopyMembers and
/// rebuilds whatever depends on its type or resource in Update.
class UIComponent : public RndDrawable, public RndTransformable, public RndPollable {
 public:
  OBJ_CLASS_NAME("UIComponent")

  /// Scripts use these numbers.
  enum State : int {
    kNormal = 0,
    kFocused = 1,
    kDisabled = 2,   ///< The focus passes it over.
    kSelecting = 3,  ///< It has just been pressed, and holds up input and transitions.
    kSelected = 4,
    kNumStates
  };

  /// How many polls a select lasts.
  static inline int sSelectFrames = 1;

  static void Init();
  /// "normal", "focused", "disabled", "selecting" or "selected".
  static Symbol StateToSym(State state);

  UIComponent();
  ~UIComponent() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void SetTypeDef(DataArray* def) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Highlight() override { RndDrawable::Highlight(); }

  void Enter() override;
  void Poll() override;
  /// These two hold a screen's transition up.
  virtual bool Entering() { return false; }
  virtual bool Exiting() { return mState == kSelecting; }

  State GetState() const { return mState; }
  virtual void SetState(State state) { mState = state; }
  virtual Symbol StateSym() const { return StateToSym(mState); }

  /// Left and up are found by following these backwards.
  UIComponent* NavRight() const { return mNavRight; }
  UIComponent* NavDown() const { return mNavDown; }

  /// Presses a focused component: "component_select" now, "component_select_done" after
  /// sSelectFrames polls. `user` may be null.
  void SendSelect(User* user);
  /// Looks the same, in any state, and sends nothing.
  void MockSelect();
  int SelectFramesLeft() const { return mSelectFrames; }

  /// Null when the class has none.
  UIResource* Resource() const { return mResource.get(); }
  /// The resource's scene; null too while that is loading, and when it has failed to.
  RndDir* ResourceDir() const;
  /// Becomes a copy of `other` that draws with the very same resource.
  virtual void ResourceCopy(const UIComponent* other);
  virtual void Update();

 protected:
  virtual void CopyMembers(const UIComponent* from, CopyType type);
  /// True while the type is being read from a scene file, when nothing may wait for other files.
  bool IsLoading() const { return mLoading; }

 private:
  void UpdateResource();
  void FinishResource();
  DataArray* DefaultType() const;
  void FinishSelecting();

  State mState = kNormal;
  ObjPtr<UIComponent> mNavRight{this};
  ObjPtr<UIComponent> mNavDown{this};

  int mSelectFrames = 0;
  bool mMockSelect = false;
  ObjPtr<User> mSelectUser{this};
  ObjPtr<UIScreen> mSelectScreen{this};

  std::shared_ptr<UIResource> mResource;
  bool mUsesResource = false;  ///< The resource has counted this component's use.
  bool mLoading = false;
  bool mFallingBack = false;  ///< Update is changing the type, which must not call it again.
};
