#include "engine/rnd/wii/WiiSplitPostProc.h"

#include <algorithm>

#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "platform/gpu/SoftwareRenderer.h"

namespace {

using enum gpu::Input;
using gpu::Just;
using gpu::Product;

gpu::Color ToConstant(const Vector3& rgb) {
  return {TruncateToByte(rgb.x * 255), TruncateToByte(rgb.y * 255), TruncateToByte(rgb.z * 255)};
}

/// Applies the diagonal of the colour matrix to the texture, and then its offset if there is one: a
/// software renderer pays for each stage. A constant cannot exceed one, so gains above that are
/// halved in it.
void AddColorXfmStages(const RndPostProc& settings, gpu::Shading& shading) {
  const auto addStage = [&shading](const gpu::Formula& color, const Vector3& constant) {
    TheWiiRnd->Device().SetConstant(shading.AddStage({color, Just(kOne)}), ToConstant(constant));
  };
  const Transform& xfm = settings.ColorXfm().colorXfm;
  const Vector3 gain = Vector3{xfm.m.x.x, xfm.m.y.y, xfm.m.z.z} * settings.FlickerFactor();
  const uint8_t scale = std::max({gain.x, gain.y, gain.z}) > 1 ? 2 : 1;
  addStage(Product(kTexture, kConstant).Scaled(scale), gain * (1.0f / scale));
  if (xfm.v == Vector3{}) return;
  if (xfm.v.x + xfm.v.y + xfm.v.z >= 0) {
    addStage(Just(kConstant).Plus(kPrevious), xfm.v);
  } else {
    addStage(Just(kConstant).TakenFrom(kPrevious), -xfm.v);
  }
}

}  // namespace

WiiSplitPostProc::WiiSplitPostProc()
    : mWorlds({WiiRnd::kWorldWidth, TheRnd->Height()}, gpu::Surface::Resolution::kPicture),
      mShowsLate(gpu::IsSoftwareRenderer()) {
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
    mWorldGeneration = World().Generation();
  } else if (mWorldGeneration != World().Generation()) {
    mWorldValid = false;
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

  mFinished = true;
  if (commands != kProcAll) mFinalValid = true;
  if (commands == kProcAll || !mShowsLate) ShowFinished();
}

void WiiSplitPostProc::ShowFinished() {
  if (!std::exchange(mFinished, false)) return;
  mFinalBlank = mWorldBlank && !RndPostProc::Current();
  if (!mFinalBlank) mWorlds.Flip();
}

void WiiSplitPostProc::DrawFinalTex() {
  if (!mFinalValid || mFinalBlank) return;
  const WiiOrthoProj projection;
  DrawAdjusted(*mWorlds.Shown(), RndPostProc::Current());
}

void WiiSplitPostProc::Prepare(RndPostProc& settings) {
  settings.ColorXfm().AdjustColorXfm();
  DrawAdjusted(TheWiiRnd->Device().PictureOn(World()), &settings);
}

void WiiSplitPostProc::DrawAdjusted(gpu::Texture& picture, const RndPostProc* settings) {
  gpu::Shading shading;
  shading.AddTexGen(gpu::TexGen::kUv);
  if (TheWiiRnd->PostProcessing() && settings && settings->ColorXfmEnabled()) {
    AddColorXfmStages(*settings, shading);
  } else {
    shading.AddStage({Just(kTexture), Just(kOne)});
  }

  TheWiiRnd->SetFlat(shading, gpu::Blend::kReplace);
  TheWiiRnd->Device().SetTexture(0, picture, gpu::Wrap::kClamp, gpu::Filter::kNearest);
  TheWiiRnd->DrawQuad();
}

void WiiSplitPostProc::ClearAlpha() {
  TheWiiRnd->ResolvePointTests();
  TheWiiRnd->Device().Clear({}, gpu::Device::kAlpha | gpu::Device::kDepth);
}
