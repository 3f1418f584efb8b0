#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/PostProcessor.h"
#include "engine/world/camera/DOFProc.h"
#include "platform/gpu/Texture.h"

/// The back end's depth of field. What lies behind the focal plane grows more blurred the further
/// it is away; what is nearer stays sharp.
class WiiDOFProc : public DOFProc, public PostProcessor {
 public:
  WiiDOFProc();
  ~WiiDOFProc() override;

  void Set(RndCam* cam, float focalPlane, float blurDepth, float maxBlur, float minBlur) override;
  void UnSet() override { mEnabled = false; }
  bool Enabled() const override { return mEnabled; }
  RndCam* Cam() const { return mCam; }
  float FocalPlane() const override { return mFocalPlane; }
  /// How far behind the focal plane the blur is largest, as a share of that plane's distance.
  float BlurDepth() const override { return mBlurDepth; }
  float MaxBlur() const override { return mMaxBlur; }
  float MinBlur() const override { return mMinBlur; }

  /// Blurs the world while its depth is there, and clears the alpha of a finished one.
  void EndWorld() override;
  /// After the passes that still need the world's depth.
  float Priority() const override { return 5; }

 private:
  void DrawBlur();

  platform::gpu::Texture mBlurred;
  bool mEnabled = false;
  ObjPtr<RndCam> mCam{this};
  float mFocalPlane = 1;
  float mBlurDepth = 1;
  float mMaxBlur = 0;
  float mMinBlur = 0;
};
