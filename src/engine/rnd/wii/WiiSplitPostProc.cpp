#include "engine/rnd/wii/WiiSplitPostProc.h"

#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

using enum gpu::Input;
using gpu::Just;
using gpu::Product;

gpu::Color ToConstant(const Vector3& rgb) {
  return {TruncateToByte(rgb.x * 255), TruncateToByte(rgb.y * 255), TruncateToByte(rgb.z * 255)};
}

/// Applies the diagonal of the colour matrix, and then its offset. A constant cannot exceed one, so
/// a gain above one takes a second stage.
void AddColorXfmStages(const RndPostProc& settings, gpu::Shading& shading) {
  const auto addStage = [&shading](const gpu::Formula& color, const Vector3& constant) {
    TheWiiRnd->Device().SetConstant(shading.AddStage({color}), ToConstant(constant));
  };
  const Transform& xfm = settings.ColorXfm().colorXfm;
  const Vector3 gain = Vector3{xfm.m.x.x, xfm.m.y.y, xfm.m.z.z} * settings.FlickerFactor();
  addStage(Product(kPrevious, kConstant), gain);
  addStage(Product(kPrevious, kConstant).Plus(kPrevious), gain - Vector3{1, 1, 1});
  if (xfm.v.x + xfm.v.y + xfm.v.z >= 0) {
    addStage(Just(kConstant).Plus(kPrevious), xfm.v);
  } else {
    addStage(Just(kConstant).TakenFrom(kPrevious), -xfm.v);
  }
}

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

  mFinalBlank = mWorldBlank && !RndPostProc::Current();
  if (!mFinalBlank) device.Copy(mWorld.Bounds(), mFinal);
  if (commands != kProcAll) mFinalValid = true;
}

void WiiSplitPostProc::DrawFinalTex() {
  if (!mFinalValid || mFinalBlank) return;
  gpu::Shading shading;
  shading.AddTexGen(gpu::TexGen::kUv);
  shading.AddStage({Just(kTexture), Just(kOne)});
  const RndPostProc* settings = RndPostProc::Current();
  if (TheWiiRnd->PostProcessing() && settings && settings->ColorXfmEnabled()) {
    AddColorXfmStages(*settings, shading);
  }

  const WiiOrthoProj projection;
  TheWiiRnd->SetFlat(shading, gpu::Blend::kReplace);
  TheWiiRnd->Device().SetTexture(0, mFinal, gpu::Wrap::kClamp, gpu::Filter::kNearest);
  TheWiiRnd->DrawQuad();
}

void WiiSplitPostProc::ClearAlpha() {
  TheWiiRnd->Device().Clear({}, gpu::Device::kAlpha | gpu::Device::kDepth);
}
