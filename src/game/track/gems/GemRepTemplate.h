#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/mesh/MeshGeometry.h"
#include "game/hud/track/TrackConfig.h"

class RndMat;
class RndMesh;
class RndParticleSys;

/// The numbers of "track_graphics" "gem" that shape a tail. A range runs from the whammy bar at
/// rest to the bar pressed down.
struct TailSettings {
  explicit TailSettings(const DataArray* config);

  float glowWidth;
  float glowTightWidth;  ///< The configuration carries it, but it has no effect.
  float pulseRate;       ///< Samples of the wobble in a second.
  float pulseSmoothing;
  float offsetX;  ///< Of each of the two ribbons, from the middle of the lane.
  float minAlpha;
  float maxAlpha;
  float alphaSmoothing;
  float fadeDistance;  ///< At the far end.
  float minFreq;       ///< Radians in a second.
  float maxFreq;
  float minAmp;
  float maxAmp;
};

/// The objects of the scene "gem_tail" that tails are drawn with.
struct TailLooks {
  std::array<ObjPtr<RndMat>, kNumTrackSlots> ribbons;
  std::array<ObjPtr<RndMat>, kNumTrackSlots> glows;
  ObjPtr<RndMat> miss;
  ObjPtr<RndMat> star;
  ObjPtr<RndMat> bonus;
  ObjPtr<RndMat> glowStar;
  ObjPtr<RndMat> glowWhammy;
  ObjPtr<RndMat> glowBonus;
  ObjPtr<RndMat> glowTight;
  ObjPtr<RndParticleSys> bonusParticles;
};

/// What the sustain tails of one track are made from: their settings, their materials and a pool of
/// ribbon meshes, so that steady play builds no geometry. The gem manager owns it.
class GemRepTemplate {
 public:
  explicit GemRepTemplate(const TrackConfig& config);
  ~GemRepTemplate();

  /// Takes the scene "gem_tail". With three or more `gemTracks` on the screen, ribbons are coarser.
  void Init(ObjectDir* dir, int gemTracks);
  /// False when the scene lacked something, which has been reported; no tails are made then.
  bool IsComplete() const { return mComplete; }

  const TailSettings& Settings() const { return mSettings; }
  const TailLooks& Looks() const { return mLooks; }
  /// The material of a tag of "mat_formats" in a lane's colour; beyond the lanes, in "star".
  RndMat* GetMatByTag(Symbol tag, int slot);

  /// A ribbon's cross-section, from left to right. It has one such row more than it has segments.
  const std::vector<MeshVert>& TailRow() const { return mTailRow; }
  int NumSegments() const { return mNumSegments; }
  float SegmentLength() const;

  std::unique_ptr<RndMesh> GetTail();
  /// Null does nothing.
  void ReturnTail(std::unique_ptr<RndMesh> mesh);

 private:
  template <class T>
  T* Require(std::string_view name);
  void SetupTailVerts();
  std::unique_ptr<RndMesh> CreateTail() const;

  const TrackConfig& mConfig;
  DataArrayPtr mGemConfig;
  TailSettings mSettings;
  ObjPtr<ObjectDir> mDir;
  TailLooks mLooks;
  bool mComplete = false;
  std::vector<MeshVert> mTailRow;
  int mNumSegments = 0;
  std::vector<std::unique_ptr<RndMesh>> mPool;
};
