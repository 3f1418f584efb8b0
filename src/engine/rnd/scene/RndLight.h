#pragma once

#include "engine/math/Color.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndDrawable;
class RndTex;

/// A light that shines along its y axis. It lives in a scene, and lights whatever is drawn in an
/// environment that lists it. Several lights can show the colour of one, their colour owner.
class RndLight : public RndTransformable {
 public:
  OBJ_CLASS_NAME("Light")

  /// Scene records and scripts use these numbers. Only the first two light anything.
  enum Type : int { kPoint = 0, kDirectional = 1, kUnlit = 2, kProjected = 3 };

  RndLight();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  /// The owner's colour. Channels may exceed 1.
  const Vtn::Color& Color() const { return mColorOwner->mColor; }
  virtual void SetColor(const Vtn::Color& color) { mColorOwner->mColor = color; }
  /// The brightest channel, and at least 1.
  float Intensity() const;
  /// The colour without its intensity, as 0xBBGGRR.
  int PackedColor() const;
  void SetPackedColor(int packed, float intensity);
  RndLight* ColorOwner() const { return mColorOwner; }
  /// Null stands for the light itself.
  void SetColorOwner(RndLight* owner) { mColorOwner = owner ? owner : this; }

  Type LightType() const { return mType; }
  virtual void SetLightType(Type type) { mType = type; }
  float Range() const { return mRange; }
  virtual void SetRange(float range) { mRange = range; }
  virtual void SetFalloffStart(float distance) { mFalloffStart = distance; }
  bool Showing() const { return mShowing; }
  void SetShowing(bool showing) { mShowing = showing; }

  bool AnimateColorFromPreset() const { return mAnimateColorFromPreset; }
  bool AnimatePositionFromPreset() const { return mAnimatePositionFromPreset; }

  // The cone of a projected light

  float ConeSoftness() const { return mCone.softness; }
  void SetConeSoftness(float softness) { mCone.softness = softness; }
  /// At the light.
  float TopRadius() const { return mCone.topRadius; }
  void SetTopRadius(float radius) { mCone.topRadius = radius; }
  float BotRadius() const { return mCone.botRadius; }
  void SetBotRadius(float radius) { mCone.botRadius = radius; }
  /// The slope and offset of the fade at the cone's edge; zeros for a hard edge.
  Vector2 CalcCosines() const;
  RndTex* Texture() const { return mTexture; }
  const ObjPtrList<RndDrawable>* ShadowCasters() const { return mShadowCasters; }
  /// The list stays its owner's, who takes it back before it goes.
  void SetShadowCasters(const ObjPtrList<RndDrawable>* casters) { mShadowCasters = casters; }

 private:
  struct Cone {
    float topRadius = 0;
    float botRadius = 30;
    float softness = 0;
    float displacement = 0;
  };

  Vtn::Color mColor;
  ObjOwnerPtr<RndLight> mColorOwner{this};  ///< Never null.
  float mRange = 1000;
  float mFalloffStart = 0;
  Type mType = kDirectional;
  bool mAnimateColorFromPreset = true;
  bool mAnimatePositionFromPreset = true;
  bool mShowing = true;
  Cone mCone;
  ObjPtr<RndTex> mTexture{this};
  const ObjPtrList<RndDrawable>* mShadowCasters = nullptr;
};
