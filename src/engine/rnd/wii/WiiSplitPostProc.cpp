#include "engine/rnd/wii/WiiSplitPostProc.h"

#include "engine/rnd/wii/WiiRnd.h"

namespace {

using enum gpu::Input;
using gpu::Just;
using gpu::Product;

}  // namespace

WiiSplitPostProc::WiiSplitPostProc()
    : mWorld({WiiRnd::kWorldWidth, TheRnd->Height()}, gpu::Surface::Resolution::kPicture) {
  TheRnd->RegisterPostProcessor(this);
}

WiiSplitPostProc::~WiiSplitPostProc() { TheRnd->UnregisterPostProcessor(this); }

void WiiSplitPostProc::BeginWorld() {
  gpu::Device& device = TheWiiRnd->Device();
  const int commands = TheRnd->ProcCommands();
  if (commands & kProcFirstSlice) {
    device.Clear(TheWiiRnd->DeviceClearColor());
    mWorldValid = true;
    mWorldBlank = true;
  } else if (commands == kProcPost) {
    device.Clear({}, gpu::Device::kDepth);
  }
  mDrawsAtBeginWorld = device.GetTotals().draws;
}

void WiiSplitPostProc::DoPost() {
  gpu::Device& device = TheWiiRnd->Device();
  if (device.GetTotals().draws != mDrawsAtBeginWorld) mWorldBlank = false;
  const int commands = TheRnd->ProcCommands();
  if (!(commands & kProcPost) || !std::exchange(mWorldValid, false)) return;

  mFinalBlank = mWorldBlank;
  if (!mFinalBlank) device.Copy(mWorld.Bounds(), mFinal);
  if (commands != kProcAll) mFinalValid = true;
}

void WiiSplitPostProc::DrawFinalTex() {
  if (!mFinalValid || mFinalBlank) return;
  gpu::Shading shading;
  shading.AddTexGen(gpu::TexGen::kUv);
  shading.AddStage({Just(kTexture), Just(kOne)});

  const WiiOrthoProj projection;
  TheWiiRnd->SetFlat(shading, gpu::Blend::kReplace);
  TheWiiRnd->Device().SetTexture(0, mFinal, gpu::Wrap::kClamp, gpu::Filter::kNearest);
  TheWiiRnd->DrawQuad();
}
