#pragma once

#include "engine/math/Color.h"
#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/effects/RndColorXfm.h"

class RndLight;
class RndTransformable;

/// How a part of a scene is lit: its lights, ambient colour, fog and fade. It lives in a scene, and
/// one is current. It can take its ambient colour and fog from another, its ambient-fog owner.
class RndEnviron : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Environ")

  /// Null until one is selected, and once that one has died.
  static inline RndEnviron* sCurrent = nullptr;
  /// Where the things being lit are; may be null.
  static inline const Vector3* sCurrentPos = nullptr;

  RndEnviron();
  ~RndEnviron() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  virtual void Select(const Vector3* position);

  // Lights

  /// An entry may be null.
  const ObjPtrList<RndLight>& Lights() const { return mLights; }
  void AddLight(RndLight* light);
  void RemoveLight(RndLight* light);
  int NumLights() const { return mLights.size(); }
  int NumProjLights() const;
  RndLight* FirstPointLight() const;
  /// Whether it is without a point light.
  bool DirLights() const { return !FirstPointLight(); }

  // These read and write the ambient-fog owner's values.

  const Vtn::Color& AmbientColor() const { return Shared().ambientColor; }
  void SetAmbientColor(const Vtn::Color& color) { Shared().ambientColor = color; }
  bool FogEnable() const { return Shared().fogEnable; }
  void SetFogEnable(bool enable) { Shared().fogEnable = enable; }
  const Vtn::Color& FogColor() const { return Shared().fogColor; }
  void SetFogColor(const Vtn::Color& color) { Shared().fogColor = color; }
  float FogStart() const { return Shared().fogStart; }
  float FogEnd() const { return Shared().fogEnd; }
  void SetFogRange(float start, float end);
  RndEnviron* AmbientFogOwner() const { return mAmbientFogOwner; }
  /// Null stands for the environment itself.
  void SetAmbientFogOwner(RndEnviron* owner) { mAmbientFogOwner = owner ? owner : this; }

  // Fading to transparent with distance

  bool FadeOut() const { return mFade.enabled; }
  void SetFadeOut(bool fade) { mFade.enabled = fade; }
  float FadeStart() const { return mFade.start; }
  float FadeEnd() const { return mFade.end; }
  void SetFadeRange(float start, float end);
  float FadeMax() const { return mFade.max; }

  const RndColorXfm& ColorXfm() const { return mColorXfm; }
  bool AnimateFromPreset() const { return mAnimateFromPreset; }

 private:
  struct AmbientFog {
    Vtn::Color ambientColor{0, 0, 0, 1};
    bool fogEnable = false;
    float fogStart = 0;
    float fogEnd = 1;
    Vtn::Color fogColor;
  };

  struct Fade {
    bool enabled = false;
    float start = 0;
    float end = 1000;
    float max = 1;
    float leftOut = 0;
    float leftOpaque = 0;
    float rightOpaque = 0;
    float rightOut = 0;
  };

  AmbientFog& Shared() const { return mAmbientFogOwner->mAmbientFog; }
  DataArrayPtr AllowableLights() const;

  ObjPtrList<RndLight> mLights{this};
  AmbientFog mAmbientFog;
  ObjOwnerPtr<RndEnviron> mAmbientFogOwner{this};  ///< Never null.
  Fade mFade;
  ObjPtr<RndTransformable> mFadeRef{this};
  RndColorXfm mColorXfm;
  bool mUseColorAdjust = false;
  bool mAnimateFromPreset = true;
};

/// Selects an environment, unless it is null, and at the end of the scope the one that was current.
class RndEnvironScope {
 public:
  RndEnvironScope(RndEnviron* env, const Vector3* position);
  RndEnvironScope(const RndEnvironScope&) = delete;
  ~RndEnvironScope();

 private:
  RndEnviron* mOuter = RndEnviron::sCurrent;
  const Vector3* mOuterPosition = RndEnviron::sCurrentPos;
};
