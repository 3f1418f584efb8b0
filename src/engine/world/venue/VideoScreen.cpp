#include "engine/world/venue/VideoScreen.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/movie/RndMovie.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/world/venue/WorldDir.h"

namespace {

constexpr uint32_t kRevision = 2;
constexpr float kMovieFramesPerSecond = 30;
constexpr float kSnowFramesPerSecond = 1000;
constexpr float kSizeAtNoDistance = 1e30f;

/// The camera through which the frame will be drawn; between frames that is not the current one.
RndCam* FilmingCam() { return TheWorld && TheWorld->Cam() ? TheWorld->Cam() : RndCam::Current(); }

float DepthOf(const Vector3& point, RndCam& cam) {
  return Dot(point - cam.WorldXfm().v, cam.WorldXfm().m.y);
}

}  // namespace

VideoScreen::VideoScreen() : mFrameTex(New<RndTex>()), mSnowMat(New<RndMat>()) {
  mFrameTex->SetBitmap(0, 0, 0, RndTex::kBackBuffer, false);
  mSnowMat->MakeWhite();
  mSnowMat->SetTexWrap(RndMat::kTexWrapClamp);
  mSnowMat->SetZMode(RndMat::kZModeTransparent);
  RestartMovie();
}

VideoScreen::~VideoScreen() = default;

DataNode VideoScreen::Handle(DataArray* msg, bool warn) {
  return MessageTable<VideoScreen>::DispatchToBases<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool VideoScreen::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<VideoScreen> kProperties{
      {"screen_material", &VideoScreen::mScreenMat, &VideoScreen::SetupMaterials},
      {"movie", &VideoScreen::mMovie},
      {"snow_movie", &VideoScreen::mSnowMovie, &VideoScreen::SetupMaterials},
      {"snow_blend", &VideoScreen::mSnowBlend},
      {"target", &VideoScreen::mTarget, [](VideoScreen& self) { self.mTargetPart = nullptr; }},
      {"target_part", &VideoScreen::mTargetPart},
      {"target_min_size", &VideoScreen::mTargetMinSize},
      {"target_scale", &VideoScreen::mTargetScale},
      {"target_max_expand", &VideoScreen::mTargetMaxExpand},
      {"override_tex", &VideoScreen::mOverrideTex, &VideoScreen::RestartMovie},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void VideoScreen::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const VideoScreen*>(from);
  if (!source) return;
  mScreenMat = source->mScreenMat;
  mSnowMovie = source->mSnowMovie;
  mMovie = source->mMovie;
  mTarget = source->mTarget;
  mTargetPart = source->mTargetPart;
  mTargetMinSize = source->mTargetMinSize;
  mTargetMaxExpand = source->mTargetMaxExpand;
  mSnowBlend = source->mSnowBlend;
  mTargetScale = source->mTargetScale;
  SetupMaterials();
}

void VideoScreen::Load(BinStream& in) {
  const auto rev = in.Get<uint32_t>();
  if (rev > kRevision) return;
  Vtn::Object::Load(in);
  in >> mScreenMat >> mSnowMovie >> mMovie >> mTarget;
  const String part = in.ReadName();
  mTargetPart = mTarget ? mTarget->Find<RndTransformable>(part, false) : nullptr;
  in >> mTargetMinSize >> mTargetMaxExpand >> mSnowBlend;
  if (rev == 0) in.Skip(1);
  if (rev >= 2) in >> mTargetScale;
  SetupMaterials();
}

void VideoScreen::SetupMaterials() {
  if (mScreenMat) {
    mScreenMat->SetUseEnviron(false);
    mScreenMat->SetPrelit(false);
    mScreenMat->SetBlend(RndMat::kBlendSrc);
    mScreenMat->SetTexWrap(RndMat::kTexWrapClamp);
    mScreenMat->SetNextPass(mSnowMovie ? mSnowMat.get() : nullptr);
  }
  if (mSnowMovie) mSnowMat->SetDiffuseTex(mSnowMovie->Tex());
}

void VideoScreen::RestartMovie() { mStartSeconds = TheTaskMgr->VideoSeconds(); }

void VideoScreen::Poll() {
  if (!mScreenMat) return;
  if (mOverrideTex) {
    mScreenMat->SetDiffuseTex(mOverrideTex);
  } else if (RndTransformable* point = CloseUpPoint()) {
    RndCam* cam = FilmingCam();
    if (!cam) return;
    const std::optional<CloseUp> closeUp = FindCloseUp(*cam, point->WorldXfm().v);
    closeUp ? ShowCloseUp(*closeUp) : ShowMovie();
  } else {
    ShowMovie();
  }
  if (mSnowMovie) PollSnow();
  if (mMovie) {
    mMovie->SetFrame(
        mOverrideTex ? 0 : (TheTaskMgr->VideoSeconds() - mStartSeconds) * kMovieFramesPerSecond, 1);
  }
}

RndTransformable* VideoScreen::CloseUpPoint() const {
  if (!mTarget || !mTarget->Showing()) return nullptr;
  return mTargetPart ? mTargetPart.Get() : mTarget.Get();
}

std::optional<VideoScreen::CloseUp> VideoScreen::FindCloseUp(RndCam& cam,
                                                             const Vector3& point) const {
  if (DepthOf(point, cam) <= 0) return std::nullopt;
  const float wanted = WantedSize(cam);
  Vector2 at;
  cam.WorldToScreen(point, at);
  const float width = 2 / TheRnd->YRatio();
  const float size = std::min({wanted, at.x * width, at.y * 2, (1 - at.x) * width, (1 - at.y) * 2});
  if (size >= mTargetMinSize && wanted / size <= mTargetMaxExpand) return CloseUp{at, size};
  return std::nullopt;
}

float VideoScreen::WantedSize(RndCam& cam) const {
  Sphere sphere;
  if (!mTarget->MakeWorldSphere(sphere, false) || sphere > cam.WorldFrustum()) return -1;
  const float depth = DepthOf(sphere.center, cam);
  if (depth == 0) return kSizeAtNoDistance / mTargetScale;
  const float halfHeight = depth * std::tan(0.5f * cam.YFov());
  return std::abs(sphere.radius / halfHeight) * cam.ScreenRect().h / mTargetScale;
}

void VideoScreen::ShowCloseUp(const CloseUp& closeUp) {
  const auto& [center, size] = closeUp;
  mScreenMat->SetDiffuseTex(mFrameTex.get());
  mScreenMat->SetTexGen(RndMat::kTexGenXfm);
  mScreenMat->SetTexXfm({{kAxisX * size, kAxisY * size, kAxisZ},
                         {(0.5f - center.x) / size, (center.y - 0.5f) / size, 0}});
}

void VideoScreen::ShowMovie() {
  mScreenMat->SetDiffuseTex(mMovie ? mMovie->Tex() : nullptr);
  if (mMovie) mScreenMat->SetTexGen(RndMat::kTexGenNone);
}

void VideoScreen::PollSnow() {
  if (mSnowBlend == 1) {
    mSnowMat->SetBlend(RndMat::kBlendSrc);
  } else if (mSnowBlend == 0) {
    mSnowMat->SetBlend(RndMat::kBlendDest);
  } else {
    mSnowMat->SetAlpha(mSnowBlend);
    mSnowMat->SetBlend(RndMat::kBlendSrcAlpha);
  }
  mSnowMovie->SetFrame(TheTaskMgr->VideoSeconds() * kSnowFramesPerSecond, 1);
}
