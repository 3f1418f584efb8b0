#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/PostProcessor.h"
#include "engine/world/camera/DOFProc.h"

/// The back end's depth of field. It keeps the settings for those who read them back, and blurs
/// nothing.
class WiiDOFProc : public DOFProc, public PostProcessor {
 public:
  WiiDOFProc();
  ~WiiDOFProc() override;

  void Set(RndCam* cam, float focalPlane, float blurDepth, float maxBlur, float minBlur) override;
  void UnSet() override { mEnabled = false; }
  bool Enabled() const override { return mEnabled; }
  RndCam* Cam() const { return mCam; }
  float FocalPlane() const override { return mFocalPlane; }
  float BlurDepth() const override { return mBlurDepth; }
  float MaxBlur() const override { return mMaxBlur; }
  float MinBlur() const override { return mMinBlur; }

  /// Clears the alpha of a finished world, which says how far each pixel is out of focus.
  void EndWorld() override;
  /// After the passes that still need the world's depth.
  float Priority() const override { return 5; }

 private:
  bool mEnabled = false;
  ObjPtr<RndCam> mCam{this};
  float mFocalPlane = 1;
  float mBlurDepth = 1;
  float mMaxBlur = 0;
  float mMinBlur = 0;
};
