#include "engine/rnd/wii/WiiPostProc.h"

#include "engine/math/Rand.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiTex.h"
#include "platform/gpu/SoftwareRenderer.h"

namespace {

using enum gpu::Input;
using gpu::Just;
using gpu::Product;

constexpr Vtn::Color kBlack{0, 0, 0, 1};

constexpr float kBloomThresholdScale = 50;
constexpr float kDoubleBloomIntensity = 2;
constexpr float kFullDesaturation = -100;
constexpr uint8_t kNoiseGain = 4;

constexpr int kNumRings = 25;
constexpr int kNumColoredRings = 4;
constexpr int kFirstFadingRing = 10;
constexpr float kRingSpacing = 40;
/// A ring's radius is how far it zooms into the texture, in parts of this.
constexpr float kRingUnits = 512;

/// One enlarged, flat-coloured echo of the ring renderer's picture.
struct Ring {
  float radius = 0;
  Vtn::Color color = kBlack;
  Vtn::Color tint = kBlack;
};

bool IsPostFrame() { return TheRnd->ProcCommands() & kProcPost; }

Vector2 RandomOffset() {
  const float x = RandomFloat();
  return {x, RandomFloat()};
}

gpu::Matrix34 ScaleAndShift(const Vector2& scale, const Vector2& shift) {
  return {{{scale.x, 0, 0, shift.x}, {0, scale.y, 0, shift.y}}};
}

gpu::Color Grey(uint8_t level) { return {level, level, level, level}; }

/// One stage over map 0.
gpu::Shading SingleStage(const gpu::Stage& stage, gpu::TexGen texGen = gpu::TexGen::kUv) {
  gpu::Shading shading;
  shading.AddTexGen(texGen);
  shading.AddStage(stage);
  return shading;
}

gpu::Rect RingArea() {
  gpu::Rect area = TheWiiRnd->Device().Target()->Bounds();
  if (TheRnd->GetAspect() == Rnd::kRegular) return area;
  const float excess = (area.height - area.width * 9 / 16) / 2;
  return {0, -excess, area.width, area.height + excess};
}

}  // namespace

/// What all settings draw with. The rings' tints travel outwards whichever settings are current.
struct WiiPostProc::Shared {
  gpu::Texture bloomTex;
  gpu::Texture grayscaleTex;
  std::array<Ring, kNumRings> rings;
};

constinit std::unique_ptr<WiiPostProc::Shared> WiiPostProc::sShared;

void WiiPostProc::Init() {
  sShared = std::make_unique<Shared>();
  sFullEffects = !gpu::IsSoftwareRenderer();
  Register<WiiPostProc>();
}

void WiiPostProc::Terminate() { sShared.reset(); }

void WiiPostProc::Select() {
  RndPostProc::Select();
  ColorXfm().AdjustColorXfm();
  mNoiseOffset = RandomOffset();
  if (HallOfTime()) FindRingRenderer();
}

void WiiPostProc::FindRingRenderer() {
  ObjectDir* world = sWorldFinder ? sWorldFinder() : nullptr;
  mRingRenderer = world ? world->Find<RndTexRenderer>("postproc.rndtex", false) : nullptr;
  if (!mRingRenderer) return SetHallOfTimeRate(0);
  mRingColor = {RandomFloat(), RandomFloat(), RandomFloat(), 1};
  if (auto* light = world->Find<RndLight>("postproc.lit", false)) light->SetColor(mRingColor);
}

void WiiPostProc::BeginWorld() {
  if (!HallOfTime() || !mRingRenderer || !(TheRnd->ProcCommands() & kProcFirstSlice)) return;
  WiiMat::SetOverrideAlphaWrite(true);
  mRingRenderer->DrawPreClear();
  WiiMat::SetOverrideAlphaWrite(false);
}

void WiiPostProc::EndWorld() {
  if (!sFullEffects || GetBloom().intensity <= 0 || !IsPostFrame()) return;
  // Half the logical size whatever the window's, so that the glow is as soft at any resolution.
  const gpu::Size frame = TheWiiRnd->FrameSize();
  gpu::Device& device = TheWiiRnd->Device();
  device.CopyReduced(device.Target()->Bounds(), {frame.width / 2, frame.height / 2},
                     sShared->bloomTex);
}

void WiiPostProc::DoPost() {
  RndPostProc::DoPost();
  if (!IsPostFrame()) return;
  const WiiOrthoProj projection;
  DoHallOfTime();
  if (!sFullEffects) return;
  DoBloom();
  DoDesaturation();
  DoNoise();
}

void WiiPostProc::DoBloom() const {
  if (GetBloom().intensity <= 0) return;
  gpu::Device& device = TheWiiRnd->Device();
  const gpu::Rect frame = device.Target()->Bounds();
  const float across = GetBloom().size / 2 / frame.width;
  const float down = GetBloom().size / 2 / frame.height;

  gpu::Shading shading;
  for (const Vector2 shift : {Vector2{across, 0}, {-across, 0}, {0, down}, {0, -down}}) {
    const uint8_t coord = shading.AddTexGen(gpu::TexGen::kTransformedUv);
    device.SetTexMatrix(coord, ScaleAndShift({1, 1}, shift));
    const gpu::Stage tap{.color = Product(kTexture, kConstant).Plus(kPrevious), .texCoord = coord};
    device.SetConstant(shading.AddStage(tap), Grey(ToByte(0.25f)));
  }
  const uint8_t gain = GetBloom().intensity >= kDoubleBloomIntensity ? 2 : 1;
  device.SetConstant(shading.AddStage({Just(kConstant).TakenFrom(kPrevious).Scaled(gain)}),
                     Grey(TruncateToByte(GetBloom().threshold * kBloomThresholdScale)));

  TheWiiRnd->SetFlat(shading, gpu::Blend::kAdd);
  device.SetTexture(0, sShared->bloomTex);
  TheWiiRnd->DrawQuad();
}

void WiiPostProc::DoDesaturation() const {
  const float saturation = ColorXfm().saturation;
  if (saturation >= 0) return;
  gpu::Device& device = TheWiiRnd->Device();
  device.Copy(device.Target()->Bounds(), sShared->grayscaleTex);
  TheWiiRnd->SetFlat(
      SingleStage(
          {.color = Just(kTexture), .alpha = Just(kConstant), .swizzle = gpu::Swizzle::kLuma}),
      gpu::Blend::kAlpha);
  device.SetConstant(0, Grey(TruncateToByte(255 * saturation / kFullDesaturation)));
  device.SetTexture(0, sShared->grayscaleTex, gpu::Wrap::kClamp, gpu::Filter::kNearest);
  TheWiiRnd->DrawQuad();
}

void WiiPostProc::DoNoise() const {
  auto* noise = dynamic_cast<WiiTex*>(NoiseMap());
  if (GetNoise().intensity == 0 || !noise) return;
  gpu::Device& device = TheWiiRnd->Device();
  TheWiiRnd->SetFlat(
      SingleStage({Product(kTexture, kConstant).Scaled(kNoiseGain)}, gpu::TexGen::kTransformedUv),
      gpu::Blend::kAdd);
  device.SetTexMatrix(0, ScaleAndShift(GetNoise().baseScale,
                                       GetNoise().stationary ? mNoiseOffset : RandomOffset()));
  device.SetConstant(0, Grey(ToByte(GetNoise().intensity)));
  noise->Select(0, gpu::Wrap::kRepeat);
  TheWiiRnd->DrawQuad();
}

void WiiPostProc::UpdateRings() {
  std::array<Ring, kNumRings>& rings = sShared->rings;
  const bool tintChanged = std::exchange(mLastRingTint, GetTrail().color) != GetTrail().color;
  rings[0] = {0, mRingColor, tintChanged ? GetTrail().color : kBlack};
  for (int i = 1; i < kNumRings; ++i) {
    const auto number = static_cast<float>(i);
    const float fade =
        1 - std::max(number - kFirstFadingRing, 0.0f) / (kNumRings - kFirstFadingRing);
    const Ring& inner = rings[i - 1];
    rings[i] = {std::trunc(inner.radius + kRingSpacing * GetTrail().rate / number),
                mRingColor * std::max(1 - number / kNumColoredRings, 0.0f),
                (rings[i].tint + inner.tint) * (0.5f * fade)};
  }
}

void WiiPostProc::DoHallOfTime() {
  auto* picture = mRingRenderer ? dynamic_cast<WiiTex*>(mRingRenderer->OutputTexture()) : nullptr;
  if (!HallOfTime() || !picture) return;
  UpdateRings();

  gpu::Device& device = TheWiiRnd->Device();
  const gpu::Rect area = RingArea();
  TheWiiRnd->SetFlat(SingleStage({Just(kConstant), Just(kTexture)}), gpu::Blend::kReplace);
  device.SetAlphaCut(0);
  picture->Select(0);
  for (auto ring = sShared->rings.rbegin(); ring != sShared->rings.rend(); ++ring) {
    const float inset = ring->radius / kRingUnits;
    if (inset < 0 || inset >= 0.5f) continue;
    device.SetConstant(0, ToGpu(ring->color + ring->tint));
    device.DrawQuads(gpu::MakeQuad(area, {inset, inset, 1 - 2 * inset, 1 - 2 * inset}));
  }
  device.SetShading(SingleStage({Just(kTexture), Just(kTexture)}));
  device.DrawQuads(gpu::MakeQuad(area));
}
