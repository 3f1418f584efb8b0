#pragma once

#include <optional>

#include "engine/obj/ObjDirPtr.h"
#include "engine/ui/UIComponent.h"

class RndEnviron;

/// A widget that shows another scene at its own place and in its own lighting.
class UIProxy : public UIComponent {
 public:
  OBJ_CLASS_NAME("UIProxy")

  UIProxy();
  ~UIProxy() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void SetTypeDef(DataArray* def) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Poll() override;
  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;

  /// Null while it is loading.
  RndDir* ProxyDir() const { return mScene; }
  /// Loads in the background.
  void SetProxyDir(const FilePath& file, bool share);
  /// Takes a share of a scene that is held by ObjDirPtr, and only borrows any other. May be null.
  void SetProxyDir(RndDir* scene);

  RndEnviron* Env() const { return mEnv; }
  void SetEnv(RndEnviron* env);

 private:
  void DropScene();
  /// Waits for the scene that is loading, if one is.
  void TakeScene();
  void UpdateDir();
  void SyncDir();
  int OnSetProxyDir(DataArray* msg);

  ObjDirPtr<RndDir> mShare;
  ObjPtr<RndDir> mScene{this};
  ObjPtr<RndEnviron> mEnv{this};
  ObjPtr<RndTransformable> mMainTrans{this};  ///< Is placed instead of the whole scene.
  bool mSyncOnMove = false;
  std::optional<Transform> mLastXfm;  ///< Where the scene was last placed.
  bool mPolled = false;               ///< A scene is not drawn before its first poll.
  int mLoadRev = 0;
};
