#pragma once

#include <array>
#include <memory>

#include "engine/rnd/effects/RndPostProc.h"

class RndTexRenderer;

/// The post-processing settings of the back end, which draw bloom, desaturation, film noise and the
/// echoes of the hall of time over the finished world.
class WiiPostProc : public RndPostProc {
 public:
  /// Gives the scene of the current venue, or null.
  using WorldFinder = ObjectDir* (*)();

  static void Init();
  static void Terminate();
  /// The hall of time echoes a texture renderer of the venue, and is off without one.
  static void SetWorldFinder(WorldFinder finder) { sWorldFinder = finder; }
  /// Whether bloom, desaturation, film noise, depth of field and reflections are drawn. They cover
  /// the screen, or draw the band, a second time, so a software renderer goes without them until it
  /// is told otherwise.
  static bool FullEffects() { return sFullEffects; }
  static void SetFullEffects(bool full) { sFullEffects = full; }

  void Select() override;
  void BeginWorld();
  void EndWorld() override;
  void DoPost() override;
  float Priority() const override { return 1.2f; }

 private:
  struct Shared;

  void FindRingRenderer();
  void UpdateRings();
  void DoHallOfTime();
  void DoBloom() const;
  void DoDesaturation() const;
  void DoNoise() const;

  static inline WorldFinder sWorldFinder = nullptr;
  static inline bool sFullEffects = true;
  static std::unique_ptr<Shared> sShared;

  ObjPtr<RndTexRenderer> mRingRenderer{this};
  Vector2 mNoiseOffset;
  Vtn::Color mRingColor{0, 0, 0, 1};
  Vtn::Color mLastRingTint{0, 0, 0, 1};
};
