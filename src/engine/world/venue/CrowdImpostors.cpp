#include "engine/world/venue/CrowdImpostors.h"

#include <algorithm>
#include <cmath>

#include "engine/char/skeleton/Character.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

constexpr int kPictureWidth = 128;
constexpr int kPictureBpp = 16;
constexpr int kAlphaThreshold = 128;
constexpr Vector2 kGrid{CrowdImpostors::kColumns, CrowdImpostors::kRows};
/// The camera is as wide as the whole texture. A picture has its height, and the middle of its
/// width.
constexpr float kWidthsInView = kGrid.x / kGrid.y;
constexpr int kChangingParts = RndMesh::kSyncPositions | RndMesh::kSyncTexCoords;
constexpr Vector3 kOrigin;

/// With the ground under it, these span a character.
constexpr const char* kExtremities[] = {"spot_head.trans", "spot_L-hand.trans", "spot_R-hand.trans",
                                        "spot_L-forearm.trans", "spot_R-forearm.trans"};
// In fractions of the picture.
constexpr float kMinHalfExtent = 0.1f;
constexpr float kMargin = 0.05f;

/// The stretch of one axis of the picture that some points cover.
struct Extent {
  void Add(float value) {
    min = std::min(min, value);
    max = std::max(max, value);
  }

  Extent Padded() const {
    const float middle = 0.5f * (min + max);
    return {std::clamp(std::min(min, middle - kMinHalfExtent) - kMargin, 0.0f, 1.0f),
            std::clamp(std::max(max, middle + kMinHalfExtent) + kMargin, 0.0f, 1.0f)};
  }

  float min = 0;
  float max = 0;
};

using Corners = std::array<Vector2, 4>;

Corners CornersOf(const Vtn::Rect& part) {
  const float right = part.x + part.w;
  const float bottom = part.y + part.h;
  return {{{part.x, part.y}, {part.x, bottom}, {right, part.y}, {right, bottom}}};
}

Vector3 PlaceOnBillboard(const Vector2& uv, float height) {
  return {uv.x * height / 2 - height / 4, 0, height / 2 - uv.y * height};
}

/// How many columns and rows lie before the picture.
Vector2 CellOf(int picture) {
  return {static_cast<float>(picture % CrowdImpostors::kColumns),
          static_cast<float>(picture / CrowdImpostors::kColumns)};
}

void PlaceCorners(RndMesh& billboard, float height, int picture, const Vtn::Rect& part) {
  const Corners corners = CornersOf(part);
  billboard.Verts().resize(corners.size());
  for (auto vert = billboard.Verts().begin(); const Vector2& uv : corners) {
    vert->pos = PlaceOnBillboard(uv, height);
    const Vector2 place = CellOf(picture) + uv;
    vert++->tex = {place.x / kGrid.x, place.y / kGrid.y};
  }
}

void NarrowView(int picture) {
  gpu::Device& device = TheWiiRnd->Device();
  gpu::Matrix44 projection = device.Projection();
  projection[0][0] *= kWidthsInView;
  device.SetProjection(projection);
  const gpu::Rect all = device.Target()->Bounds();
  const float width = all.width / kGrid.x;
  const float height = all.height / kGrid.y;
  const auto [column, row] = CellOf(picture);
  TheWiiRnd->SetViewport({{column * width, row * height, width, height}});
}

}  // namespace

std::shared_ptr<CrowdImpostors> CrowdImpostors::Share() {
  static std::weak_ptr<CrowdImpostors> sShared;
  std::shared_ptr<CrowdImpostors> shared = sShared.lock();
  if (!shared) sShared = shared = std::make_shared<CrowdImpostors>();
  return shared;
}

CrowdImpostors::CrowdImpostors()
    : mMat(Vtn::Object::New<RndMat>()), mCam(Vtn::Object::New<RndCam>()) {
  for (int width = kPictureWidth; std::unique_ptr<RndTex> & tex : mTextures) {
    tex = Vtn::Object::New<RndTex>();
    tex->SetBitmap(kColumns * width, kRows * 2 * width, kPictureBpp, RndTex::kRendered, true);
    width /= 2;
  }
  mMat->SetUseEnviron(false);
  mMat->SetAlphaCut(true);
  mMat->SetAlphaThreshold(kAlphaThreshold);
  mMat->SetTexWrap(RndMat::kTexWrapClamp);
  mMat->SetProperty("point_lights", true);
  SetLod(0);
}

CrowdImpostors::~CrowdImpostors() = default;

void CrowdImpostors::SetLod(int lod) {
  mCam->SetTargetTex(mTextures[lod].get());
  mMat->SetDiffuseTex(mTextures[lod].get());
}

std::unique_ptr<RndMesh> CrowdImpostors::BuildBillboard(float height) {
  std::unique_ptr<RndMesh> billboard = Vtn::Object::New<RndMesh>();
  billboard->SetMat(mMat.get());
  billboard->SetMutable(kChangingParts);
  billboard->SetTransConstraint(RndTransformable::kFastBillboardXYZ, nullptr, false);
  PlaceCorners(*billboard, height, 0, {0, 0, 1, 1});
  billboard->Faces() = {{0, 1, 2}, {1, 3, 2}};
  billboard->Sync(RndMesh::kSyncAll);
  return billboard;
}

void CrowdImpostors::Crop(RndMesh& billboard, float height, int picture, const Vtn::Rect& part) {
  PlaceCorners(billboard, height, picture, part);
  billboard.Sync(kChangingParts);
}

bool CrowdImpostors::IsInView(RndCam& viewer, const Vector3& place, float height,
                              const Vtn::Rect& part) {
  const Transform billboard{viewer.WorldXfm().m, place};
  const Corners corners = CornersOf(part);
  return std::ranges::none_of(viewer.WorldFrustum().planes, [&](const Plane& plane) {
    return std::ranges::all_of(corners, [&](const Vector2& uv) {
      return plane.Dot(PlaceOnBillboard(uv, height) * billboard) < 0;
    });
  });
}

void CrowdImpostors::Aim(RndCam& viewer, const Vector3& ground, float height) {
  const Transform& view = viewer.WorldXfm();
  const Vector3 middle{0, 0, height / 2};
  const float distance = std::max(Distance(view.v, ground + middle), viewer.NearPlane() + middle.z);
  mCam->SetLocalXfm({view.m, middle - distance * view.m.y});
  mCam->SetFrustum(viewer.NearPlane(), viewer.FarPlane(), 2 * std::atan(middle.z / distance));
}

Vtn::Rect CrowdImpostors::Bounds(Character& character) const {
  const auto placeOf = [this](const Vector3& point) {
    Vector2 at;
    mCam->WorldToScreen(point, at);
    return Vector2{0.5f + (at.x - 0.5f) * kWidthsInView, at.y};
  };
  const Vector2 at = placeOf(kOrigin);
  Extent across{at.x, at.x};
  Extent down{at.y, at.y};
  for (const char* name : kExtremities) {
    auto* extremity = character.Find<RndTransformable>(name, false);
    if (!extremity) continue;
    const auto [x, y] = placeOf(extremity->WorldXfm().v);
    across.Add(x);
    down.Add(y);
  }
  across = across.Padded();
  down = down.Padded();
  return {across.min, down.min, across.max - across.min, down.max - down.min};
}

void CrowdImpostors::TakePicture(Character& character, int picture, RndEnviron* env) {
  const RndEnvironScope lighting(env, &kOrigin);
  mCam->Select();
  NarrowView(picture);
  // The picture's alpha is the character's outline.
  WiiMat::SetOverrideAlphaWrite(true);
  character.SetShowing(true);
  character.DrawShowing();
  WiiMat::SetOverrideAlphaWrite(false);
}
