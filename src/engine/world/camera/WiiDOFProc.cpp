#include "engine/world/camera/WiiDOFProc.h"

#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiSplitPostProc.h"

namespace {

using enum gpu::Input;

/// The blurred picture's size, against the frame's.
constexpr int kReduction = 4;
/// How far apart its samples are, in its own pixels.
constexpr float kSpread = 1.25f;
/// In how many steps the blur grows.
constexpr int kSteps = 4;

gpu::Color Grey(float level) {
  const uint8_t byte = ToByte(level);
  return {byte, byte, byte, byte};
}

}  // namespace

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
  if (!mEnabled || !TheWiiRnd) return;
  const int commands = TheRnd->ProcCommands();
  if ((commands & kProcSecondSlice) && mCam && WiiPostProc::FullEffects()) DrawBlur();
  if (commands & kProcPost) WiiSplitPostProc::ClearAlpha();
}

/// Hangs blurred pictures of the whole world behind each other, so that each covers only what is
/// further away than itself.
void WiiDOFProc::DrawBlur() {
  gpu::Device& device = TheWiiRnd->Device();
  const gpu::Size frame = TheWiiRnd->FrameSize();
  const gpu::Size reduced{frame.width / kReduction, frame.height / kReduction};
  const gpu::Rect area = device.Target()->Bounds();
  device.CopyReduced(area, reduced, mBlurred);

  gpu::Shading shading;
  const float across = kSpread / static_cast<float>(reduced.width);
  const float down = kSpread / static_cast<float>(reduced.height);
  for (const Vector2 shift :
       {Vector2{across, down}, {-across, down}, {across, -down}, {-across, -down}}) {
    const uint8_t coord = shading.AddTexGen(gpu::TexGen::kTransformedUv);
    device.SetTexMatrix(coord, {{{1, 0, 0, shift.x}, {0, 1, 0, shift.y}}});
    const gpu::Formula quarter = gpu::Product(kTexture, kConstant).Plus(kPrevious);
    device.SetConstant(shading.AddStage({.color = quarter, .texCoord = coord}), Grey(0.25f));
  }
  const uint8_t opacity =
      shading.AddStage({.color = gpu::Just(kPrevious), .alpha = gpu::Just(kConstant)});

  const WiiOrthoProj projection;
  TheWiiRnd->SetFlat(shading, gpu::Blend::kAlpha);
  device.SetDepthMode(gpu::DepthMode::kTest);
  device.SetTexture(0, mBlurred);
  float covered = 0;
  for (int step = 0; step <= kSteps; ++step) {
    const float share = static_cast<float>(step) / kSteps;
    const float blur = std::min(Interp(mMinBlur, mMaxBlur, share), 1.0f);
    if (blur <= covered) continue;
    const uint32_t depth = mCam->ProjectZ(mFocalPlane * (1 + mBlurDepth * share));
    const float unit = static_cast<float>(depth) / gpu::Device::kFarDepth;
    TheWiiRnd->SetViewport({area, unit, unit});
    device.SetConstant(opacity, Grey((blur - covered) / (1 - covered)));
    TheWiiRnd->DrawQuad();
    covered = blur;
  }
  TheWiiRnd->SetViewport({area});
}
