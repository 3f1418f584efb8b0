#include "game/track/gems/GemRepTemplate.h"

#include <algorithm>
#include <cmath>

#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "game/hud/track/TrackDir.h"

namespace {

/// In track units.
constexpr float kMaxTailLength = 400;
constexpr int kFineSegments = 90;
constexpr int kCoarseSegments = 45;

/// The nearer of a strip's two rows, from left to right.
std::vector<MeshVert> NearRow(std::vector<MeshVert> strip) {
  std::ranges::stable_sort(strip, {}, [](const MeshVert& vert) { return vert.pos.y; });
  strip.resize(strip.size() / 2);
  std::ranges::stable_sort(strip, {}, [](const MeshVert& vert) { return vert.pos.x; });
  return strip;
}

MeshFace Face(int a, int b, int c) {
  return {static_cast<uint16_t>(a), static_cast<uint16_t>(b), static_cast<uint16_t>(c)};
}

}  // namespace

TailSettings::TailSettings(const DataArray* config)
    : glowWidth(config->Find<float>("tail_glow_width")),
      glowTightWidth(config->Find<float>("tail_glow_tight_width")),
      pulseRate(config->Find<float>("tail_pulse_rate")),
      pulseSmoothing(config->Find<float>("tail_pulse_smoothing")),
      offsetX(config->Find<float>("tail_offset_x")),
      minAlpha(config->Find<float>("tail_min_alpha")),
      maxAlpha(config->Find<float>("tail_max_alpha")),
      alphaSmoothing(config->Find<float>("tail_alpha_smoothing")),
      fadeDistance(config->Find<float>("tail_fade_distance")),
      minFreq(config->Find<float>("tail_min_freq")),
      maxFreq(config->Find<float>("tail_max_freq")),
      minAmp(config->Find<float>("tail_min_amp")),
      maxAmp(config->Find<float>("tail_max_amp")) {}

GemRepTemplate::GemRepTemplate(const TrackConfig& config)
    : mConfig(config), mGemConfig(SystemConfig("track_graphics", "gem")), mSettings(mGemConfig) {}

GemRepTemplate::~GemRepTemplate() = default;

template <class T>
T* GemRepTemplate::Require(std::string_view name) {
  T* object = mDir->Find<T>(name);
  if (!object) mComplete = false;
  return object;
}

void GemRepTemplate::Init(ObjectDir* dir, int gemTracks) {
  mDir = dir;
  mComplete = dir != nullptr;
  if (!dir) return;
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    mLooks.ribbons[slot] = GetMatByTag("tail", slot);
    mLooks.glows[slot] = GetMatByTag("tail_glow", slot);
  }
  mLooks.miss = Require<RndMat>("tail_miss.mat");
  mLooks.star = Require<RndMat>("tail_star.mat");
  mLooks.bonus = Require<RndMat>("tail_bonus.mat");
  mLooks.glowStar = Require<RndMat>("tail_glow_star.mat");
  mLooks.glowBonus = Require<RndMat>("tail_glow_bonus.mat");
  mLooks.glowTight = Require<RndMat>("tail_glow_tight.mat");
  mLooks.glowWhammy = Require<RndMat>("tail_glow_whammy.mat");
  mLooks.bonusParticles = Require<RndParticleSys>("tail_bonus.part");

  mNumSegments = IsCrowded(gemTracks) ? kCoarseSegments : kFineSegments;
  SetupTailVerts();
  if (auto* preview = dir->Find<RndGroup>("gem_template.view")) UnhookGroupParents(preview);
}

RndMat* GemRepTemplate::GetMatByTag(Symbol tag, int slot) {
  const String format = mGemConfig->FindArray("mat_formats", tag)->Str(1);
  const String color = slot < kNumTrackSlots ? mConfig.GetSlotColor(slot) : "star";
  return Require<RndMat>(MakeString("%s.mat", MakeString(format, color)));
}

void GemRepTemplate::SetupTailVerts() {
  const RndMesh* strip = Require<RndMesh>("tail02.mesh");
  if (!strip) return;
  mTailRow = NearRow(strip->Verts());
  const size_t numVerts = mTailRow.size() * (mNumSegments + 1);
  if (numVerts > 0 && numVerts <= UINT16_MAX) return;
  Warn("%s is not a mutable strip of two short rows", PathName(strip));
  mComplete = false;
}

float GemRepTemplate::SegmentLength() const { return kMaxTailLength / mNumSegments; }

std::unique_ptr<RndMesh> GemRepTemplate::GetTail() {
  if (mPool.empty()) return CreateTail();
  std::unique_ptr<RndMesh> mesh = std::move(mPool.back());
  mPool.pop_back();
  return mesh;
}

void GemRepTemplate::ReturnTail(std::unique_ptr<RndMesh> mesh) {
  if (!mesh) return;
  UnhookAllParents(mesh.get());
  mPool.push_back(std::move(mesh));
}

std::unique_ptr<RndMesh> GemRepTemplate::CreateTail() const {
  auto mesh = Vtn::Object::New<RndMesh>();
  mesh->SetMutable(RndMesh::kSyncVerts);
  for (int row = 0; row <= mNumSegments; ++row) {
    mesh->Verts().insert(mesh->Verts().end(), mTailRow.begin(), mTailRow.end());
  }
  const int width = std::ssize(mTailRow);
  for (int row = 0; row < mNumSegments; ++row) {
    for (int near = row * width; near < (row + 1) * width - 1; ++near) {
      const int far = near + width;
      mesh->Faces().push_back(Face(near, near + 1, far));
      mesh->Faces().push_back(Face(far, near + 1, far + 1));
    }
  }
  mesh->Sync(RndMesh::kSyncAll | RndMesh::kSyncKeepFaceOrder);
  return mesh;
}
