#include "engine/world/camera/WiiDOFProc.h"

#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiSplitPostProc.h"

WiiDOFProc::WiiDOFProc() { TheRnd->RegisterPostProcessor(this); }

WiiDOFProc::~WiiDOFProc() { TheRnd->UnregisterPostProcessor(this); }

void WiiDOFProc::Set(RndCam* cam, float focalPlane, float blurDepth, float maxBlur, float minBlur) {
  mEnabled = true;
  mCam = cam;
  mFocalPlane = focalPlane;
  mBlurDepth = blurDepth;
  mMaxBlur = maxBlur;
  mMinBlur = minBlur;
}

void WiiDOFProc::EndWorld() {
  if (mEnabled && TheWiiRnd && (TheRnd->ProcCommands() & kProcPost)) WiiSplitPostProc::ClearAlpha();
}
