#include "engine/rnd/wii/WiiMat.h"

#include "engine/os/file/FilePath.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiTex.h"

namespace {

using enum gpu::Input;
using gpu::Just;
using gpu::Product;

constexpr int kDiffuseMap = 0;
constexpr int kFadeMap = 1;
constexpr int kGlossMap = 2;

gpu::Blend FrameBlend(RndMat::Blend blend) {
  using enum gpu::Blend;
  constexpr std::array kBlends{kKeep,     kReplace,  kAdd,      kAlpha,
                               kAlphaAdd, kSubtract, kMultiply, kPremultiplied};
  return static_cast<size_t>(blend) < kBlends.size() ? kBlends[blend] : kAlpha;
}

bool IgnoresAlpha(gpu::Blend blend) {
  return blend == gpu::Blend::kReplace || blend == gpu::Blend::kAdd;
}

/// Fog would tint what the other blends add to the picture or take from it.
bool TakesFog(gpu::Blend blend) {
  using enum gpu::Blend;
  return blend != kKeep && blend != kAdd && blend != kAlphaAdd && blend != kSubtract;
}

void SetZBufferMode(RndMat::ZMode mode) {
  using enum gpu::DepthMode;
  constexpr std::array kModes{kOff, kTestAndWrite, kTest, kWrite, kTestAndWrite};
  if (static_cast<size_t>(mode) < kModes.size()) TheWiiRnd->Device().SetDepthMode(kModes[mode]);
}

std::optional<gpu::Fog> FogOf(const RndEnviron* env) {
  if (!env || !env->FogEnable()) return std::nullopt;
  return gpu::Fog{env->FogStart(), env->FogEnd(), ToGpu(env->FogColor())};
}

/// Projects along the texture transform's y axis. It takes view-space positions, so that one matrix
/// serves every mesh that is drawn with the material.
Transform ProjectedTexXfm(const Transform& texXfm) {
  constexpr Transform kToTexture{{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}};
  return Inverse(WiiCam::View()) * FastInverse(texXfm) * kToTexture;
}

/// Looks up a picture of a mirror ball by a direction.
Transform SphereTexXfm(const Transform& texXfm, bool halfAngle) {
  constexpr Vtn::Matrix3 kToTexture{{0.5f, 0, 0}, {0, 0, 1}, {0, -0.5f, 0}};
  RndCam* cam = RndCam::Current();
  const Vtn::Matrix3 eye = cam ? cam->WorldXfm().m : Vtn::Matrix3{};
  Vtn::Matrix3 turn = eye * Transposed(texXfm.m);
  if (halfAngle) {
    const Vector3 angles = MakeEuler(turn);
    turn = MakeRotMatrix(
        Vector3{InterpAng(0, angles.x, 0.5f), angles.y, InterpAng(0, angles.z, 0.5f)});
  }
  return {Transposed(eye) * turn * kToTexture, {0.5f, 0.5f, 0}};
}

/// Builds the shading of one material, and loads the colours, matrices and textures that it reads.
class ShadingBuilder {
 public:
  explicit ShadingBuilder(const RndMat& mat, const RndMat* gloss = nullptr)
      : mMat(mat), mGloss(gloss), mDiffuse(dynamic_cast<WiiTex*>(mat.DiffuseTex())) {}

  gpu::Shading BuildSurface(WiiTex& gradient) {
    SetChannels();
    SetStageState();
    if (mGloss) AddGloss();
    if (!IgnoresAlpha(mBlend)) SetFade(gradient);
    return mShading;
  }

  gpu::Shading BuildParticles() {
    mShading.channels[0] = {kVertex, kVertex, mMat.UseEnviron()};
    mDevice.SetChannelColors(gpu::kWhite, mEnv ? ToGpu(mEnv->AmbientColor()) : gpu::kWhite);
    gpu::Stage stage = DiffuseStage();
    if (mDiffuse) SetParticleFormulas(stage);
    mShading.AddStage(stage);
    return mShading;
  }

 private:
  using enum gpu::ColorSource;

  /// The colours of a prelit mesh take the ambient light, and the lights add to them in channel 1.
  bool AddsLightsToVertexColors() const {
    return mMat.UseEnviron() && mMat.Prelit() && TheWiiRnd->NewLighting();
  }

  void SetChannels() {
    Vtn::Color color = mMat.GetColor();
    if (mBlend == gpu::Blend::kPremultiplied) PreMultiplyAlpha(color);
    mDevice.SetChannelColors(ToGpu(color), mEnv ? ToGpu(mEnv->AmbientColor()) : gpu::kBlack);

    const gpu::ColorSource source = mMat.Prelit() ? kVertex : kMaterial;
    const bool lit = mMat.UseEnviron();
    mShading.channels[0] = {source, source, lit, lit && !AddsLightsToVertexColors()};
    if (AddsLightsToVertexColors()) mShading.channels[1] = {.lights = true};
  }

  /// Channel 0, times the diffuse texture if there is one.
  gpu::Stage DiffuseStage() {
    if (!mDiffuse) return {Just(kChannel), Just(kChannel)};
    const bool repeats = mMat.GetTexWrap() == RndMat::kTexWrapRepeat;
    mDiffuse->Select(kDiffuseMap, repeats ? gpu::Wrap::kRepeat : gpu::Wrap::kClamp);
    return {.color = Product(kTexture, kChannel),
            .alpha = Product(kTexture, kChannel),
            .map = kDiffuseMap,
            .texCoord = SetTexGen(),
            .swizzle = mDiffuse->Swizzle()};
  }

  void SetStageState() {
    gpu::Stage stage = DiffuseStage();
    if (mDiffuse && mDiffuse->IsAlphaOnly()) stage.color = Just(kChannel);
    if (AddsLightsToVertexColors()) {
      gpu::Stage lights = stage;
      lights.channel = 1;
      mShading.AddStage(lights);
      stage.color = stage.color.Plus(kPrevious);
      if (!mDiffuse || !mDiffuse->HasAlphaBitmap()) stage.alpha = stage.alpha.Plus(kPrevious);
    }
    if (mDiffuse && IgnoresAlpha(mBlend) && !mMat.AlphaCut()) stage.alpha = Just(kOne);
    if (mMat.Intensify()) stage.color = stage.color.Scaled(2);
    mShading.AddStage(stage);
  }

  /// Leaves colours that have been multiplied by their alpha.
  void AddGloss() {
    dynamic_cast<WiiTex&>(*mGloss->DiffuseTex()).Select(kGlossMap);
    mShading.AddStage({.color = Product(kPrevious, kPreviousAlpha)});
    Vtn::Color color = mGloss->GetColor();
    PreMultiplyAlpha(color);
    mDevice.SetConstant(mShading.AddStage({.color = Product(kTexture, kConstant).Plus(kPrevious),
                                           .map = kGlossMap,
                                           .swizzle = gpu::Swizzle::kPremultiplied}),
                        ToGpu(color));
  }

  void SetParticleFormulas(gpu::Stage& stage) const {
    using enum gpu::Blend;
    if (mBlend == kReplace) stage.color = Just(kTexture);
    if (mBlend == kKeep || mBlend == kPremultiplied) stage.color = stage.alpha = Just(kChannel);
    if ((mBlend == kReplace || mBlend == kPremultiplied) && mDiffuse->HasAlphaBitmap()) {
      stage.alpha = Just(kTexture);
    }
  }

  uint8_t AddTexGen(gpu::TexGen source, const gpu::Matrix34& matrix) {
    const uint8_t coord = mShading.AddTexGen(source);
    mDevice.SetTexMatrix(coord, matrix);
    return coord;
  }

  uint8_t SetTexGen() {
    using enum gpu::TexGen;
    const Transform& xfm = mMat.TexXfm();
    switch (mMat.GetTexGen()) {
      case RndMat::kTexGenXfm:
        return AddTexGen(kTransformedUv, MakeWiiMtxTex(xfm, true));
      case RndMat::kTexGenXfmOrigin:
        return AddTexGen(kTransformedUv, MakeWiiMtxTex(xfm, false));
      case RndMat::kTexGenProjected:
        return AddTexGen(kViewPosition, MakeWiiMtx(ProjectedTexXfm(xfm)));
      case RndMat::kTexGenSphere:
        return AddTexGen(kNormal, MakeWiiMtx(SphereTexXfm(xfm, true)));
      case RndMat::kTexGenEnviron:
        return AddTexGen(kNormal, MakeWiiMtx(SphereTexXfm(xfm, false)));
      default:
        return mShading.AddTexGen(kUv);
    }
  }

  void SetFade(WiiTex& gradient) {
    if (!mMat.FadeOut() || !mEnv || !mEnv->FadeOut()) return;
    const float length = mEnv->FadeEnd() - mEnv->FadeStart();
    if (length == 0) return;

    const gpu::Matrix34 distanceToU{{{0, 0, -1 / length, -mEnv->FadeStart() / length}}};
    // It has more steps than a fade has rows on the screen, and every pixel looks it up.
    gradient.Select(kFadeMap, gpu::Wrap::kClamp, gpu::Filter::kNearest);
    gpu::Stage fade = FadeStage(kTexture);
    fade.map = kFadeMap;
    fade.texCoord = AddTexGen(gpu::TexGen::kViewPosition, distanceToU);
    fade.swizzle = gpu::Swizzle::kGreen;
    mShading.AddStage(fade);
    if (mEnv->FadeMax() >= 1) return;
    const uint8_t most = TruncateToByte(255 * mEnv->FadeMax());
    mDevice.SetConstant(mShading.AddStage(FadeStage(kConstant)), {most, most, most, most});
  }

  gpu::Stage FadeStage(gpu::Input factor) const {
    const gpu::Formula faded = Product(factor, kPrevious);
    return {.color = mGloss ? faded : Just(kPrevious), .alpha = faded};
  }

  const RndMat& mMat;
  const RndMat* const mGloss;
  WiiTex* const mDiffuse;
  const gpu::Blend mBlend = FrameBlend(mMat.GetBlend());
  const RndEnviron* const mEnv = RndEnviron::sCurrent;
  gpu::Device& mDevice = TheWiiRnd->Device();
  gpu::Shading mShading;
};

}  // namespace

constinit std::unique_ptr<WiiTex> WiiMat::sGradientTex;

void WiiMat::Init() {
  sGradientTex = std::make_unique<WiiTex>();
  sGradientTex->SetBitmap(FilePath(FileRoot(), "world/gradient64x64_keep.bmp"));
}

void WiiMat::Terminate() {
  sGradientTex.reset();
  Forget();
}

void WiiMat::SetOverrideAlphaWrite(bool write) {
  sOverrideAlphaWrite = write;
  Forget();
}

bool WiiMat::CanJoin(const RndMat& mat, const RndMat& gloss) {
  const auto isPlain = [](const RndMat& pass) {
    const auto* tex = dynamic_cast<const WiiTex*>(pass.DiffuseTex());
    return tex && tex->Swizzle() == gpu::Swizzle::kNone && !tex->IsAlphaOnly() &&
           !pass.UseEnviron() && !pass.AlphaCut() && !pass.AlphaWrite();
  };
  const auto sharedLook = [](const RndMat& pass) {
    return std::tuple(pass.GetTexGen(), pass.TexXfm(), pass.Cull(), pass.FadeOut());
  };
  return !sOverrideAlphaWrite && !FogOf(RndEnviron::sCurrent) && isPlain(mat) && isPlain(gloss) &&
         FrameBlend(mat.GetBlend()) == gpu::Blend::kAlpha &&
         FrameBlend(gloss.GetBlend()) == gpu::Blend::kAlphaAdd &&
         mat.GetZMode() == RndMat::kZModeNormal && gloss.GetZMode() == RndMat::kZModeTransparent &&
         !gloss.Prelit() && !gloss.Intensify() && sharedLook(mat) == sharedLook(gloss);
}

bool WiiMat::BeginSelection(RndMat& mat, RndMat* gloss, bool particles) {
  const Selection selection{mat.Serial(), gloss ? gloss->Serial() : 0, particles};
  if (sCurrent == selection && !mat.Dirty() && !(gloss && gloss->Dirty())) return false;
  sCurrent = selection;
  mat.ClearDirty();
  if (gloss) gloss->ClearDirty();
  ++TheWiiRnd->Stats().mats;

  gpu::Device& device = TheWiiRnd->Device();
  device.SetCull(mat.Cull());
  device.SetAlphaCut(mat.AlphaCut() ? std::optional<uint8_t>(mat.AlphaThreshold()) : std::nullopt);
  SetZBufferMode(mat.GetZMode());
  device.SetBlend(FrameBlend(mat.GetBlend()));
  device.SetAlphaWrite(sOverrideAlphaWrite || mat.AlphaWrite());
  return true;
}

bool WiiMat::LeavesNoTrace(const RndMat& mat) {
  const gpu::Blend blend = FrameBlend(mat.GetBlend());
  const bool needsAlpha = blend == gpu::Blend::kAlpha || blend == gpu::Blend::kAlphaAdd;
  const bool writesDepth =
      mat.GetZMode() != RndMat::kZModeDisable && mat.GetZMode() != RndMat::kZModeTransparent;
  return needsAlpha && !mat.Prelit() && ToGpu(mat.GetColor()).alpha == 0 && !writesDepth &&
         !mat.AlphaWrite() && !sOverrideAlphaWrite;
}

void WiiMat::Select(RndMat& mat, RndMat* gloss) {
  if (!BeginSelection(mat, gloss, false)) return;
  gpu::Device& device = TheWiiRnd->Device();
  if (gloss) device.SetBlend(gpu::Blend::kPremultiplied);
  device.SetFog(TakesFog(FrameBlend(mat.GetBlend())) ? FogOf(RndEnviron::sCurrent) : std::nullopt);
  device.SetShading(ShadingBuilder(mat, gloss).BuildSurface(*sGradientTex));
}

void WiiMat::SelectParticles(RndMat& mat) {
  if (!BeginSelection(mat, nullptr, true)) return;
  gpu::Device& device = TheWiiRnd->Device();
  device.SetFog(std::nullopt);
  device.SetShading(ShadingBuilder(mat).BuildParticles());
}

RndMat* WiiMat::PassAfter(RndMat& first, RndMat& pass) {
  RndMat* next = pass.NextPass();
  for (RndMat* drawn = &first; drawn != next; drawn = drawn->NextPass()) {
    if (drawn == &pass) return next;
  }
  return nullptr;
}
