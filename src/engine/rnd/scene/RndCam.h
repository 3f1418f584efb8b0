#pragma once

#include <cstdint>

#include "engine/math/Rect.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndTex;

/// A point of view, looking along its y axis with z up. It lives in a scene. One camera is current:
/// drawables are culled against it and drawn through it.
class RndCam : public RndTransformable {
 public:
  OBJ_CLASS_NAME("Cam")

  /// Null until one is selected, and once that one has died.
  static inline RndCam* sCurrent = nullptr;
  static RndCam* Current() { return sCurrent; }

  RndCam();
  ~RndCam() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  virtual void Select();
  /// What the depth buffer holds for something at this distance.
  virtual uint32_t ProjectZ(float) const { return 0; }

  float NearPlane() const { return mNearPlane; }
  float FarPlane() const { return mFarPlane; }
  /// In radians; 0 for an orthographic camera.
  float YFov() const { return mYFov; }
  /// The far plane is held within a thousand times the near one, for the depth buffer's sake.
  void SetFrustum(float nearPlane, float farPlane, float yFov);
  /// The part of the depth buffer's range that the camera uses.
  const Vector2& ZRange() const { return mZRange; }
  void SetZRange(float min, float max) { mZRange = {min, max}; }
  /// In fractions of the target.
  const Vtn::Rect& ScreenRect() const { return mScreenRect; }
  void SetScreenRect(const Vtn::Rect& rect);
  /// Null draws to the screen.
  RndTex* TargetTex() const { return mTargetTex; }
  void SetTargetTex(RndTex* tex);
  /// Rebuilds the projection, as is needed when the shape of the target has changed.
  void UpdateLocal();

  /// Gives fractions of the whole target from its top left, and returns the point's depth.
  float WorldToScreen(const Vector3& world, Vector2& screen) const;

  // Projection space has x to the right, y down and the depth in z. What depends on the camera's
  // place is as it was at the last Select or WorldXfm.

  const Transform& LocalProjection() const { return mLocalProjection; }
  const Transform& InverseWorldXfm() const { return mInverseWorldXfm; }
  const Frustum& WorldFrustum() const { return mWorldFrustum; }

 protected:
  void UpdatedWorldXfm() override;

 private:
  /// The picture's height over its width.
  float YRatio() const;
  void OnSetFrustum(DataArray* msg);

  Transform mInverseWorldXfm;
  Transform mLocalProjection;
  Transform mWorldProjection;
  Frustum mLocalFrustum;
  Frustum mWorldFrustum;
  float mNearPlane = 1;
  float mFarPlane = 1000;
  float mYFov = 0.6024178f;  ///< 45 degrees across a 4:3 picture.
  Vector2 mZRange{0, 1};
  Vtn::Rect mScreenRect{0, 0, 1, 1};
  ObjPtr<RndTex> mTargetTex{this};
};
