#pragma once

#include <deque>
#include <map>
#include <vector>

#include "engine/obj/ObjPtr.h"

class LightPreset;
class RndDir;

/// How well a preset answers a request. Earlier categories and adjectives count for more, and any
/// adjective for more than a category.
int CalculateScore(const LightPreset& preset, const std::vector<Symbol>& categories,
                   const std::vector<Symbol>& adjectives);

/// Chooses which of a venue's lighting presets plays, sets its frame, and fades it in over the one
/// before. Scripts ask for lighting by categories and adjectives; the presets that answer are the
/// pool. The venue owns it and passes it messages.
class LightPresetManager {
 public:
  explicit LightPresetManager(RndDir* world);
  ~LightPresetManager();

  /// Gives the unhandled value for a message that is not its own.
  DataNode Handle(DataArray* msg, bool warn);

  /// Finds the venue's presets again.
  void SyncObjects();
  /// Forgets every request. Nothing plays until the next.
  void Enter();
  void Poll();

  /// `delay` is in beats. No preset starts while one is forced.
  void StartPreset(LightPreset* preset, float delay);
  /// Holds the lighting to one preset; null lets go.
  void ForcePreset(LightPreset* preset);
  LightPreset* Current() const { return mCurrent.preset; }

 private:
  struct Playing {
    ObjPtr<LightPreset> preset;
    float startTime = 0;  ///< In the preset's own units.

    float Elapsed() const;
    float Frame() const;
  };

  struct Queued {
    ObjPtr<LightPreset> preset;
    float beat = 0;
  };

  void SetCategoriesAndAdjectives(DataArray* msg);
  void FillPool(bool useExcitement);
  void RebuildLightPool();
  /// A delayed preset has faded in four beats from now.
  void SelectPreset(bool delayed);
  void StartNow(LightPreset* preset);
  void StartUnlessCurrent(LightPreset* preset);
  void Enqueue(LightPreset* preset, float beat);
  void StartDuePreset();

  void OnSetLighting(DataArray* msg);
  void OnCycleLighting(DataArray* msg);
  void OnNextLighting();
  void OnNextKeyframe();
  void OnPrevKeyframe();
  void OnFirstKeyframe();
  bool OnToggleLightingEvents() { return mIgnoreEvents = !mIgnoreEvents; }
  bool OnIgnoreLightingEvents(int ignore) { return mIgnoreEvents = ignore != 0; }
  void OnExcitementChange(int level);
  bool TakesSteps() const { return !mIgnoreEvents && !mForced && mCurrent.preset; }

  RndDir* mWorld = nullptr;
  std::map<Symbol, ObjPtrList<LightPreset>> mByCategory;

  // The last request. The most wanted come first.
  std::vector<Symbol> mCategories;
  std::vector<Symbol> mAdjectives;
  int mExcitement = 0;
  ObjPtrList<LightPreset> mPool;
  int mCursor = 0;  ///< Where in the pool "next_lighting" goes on from.

  Playing mCurrent;
  Playing mPrevious;  ///< Only during a fade.
  ObjPtr<LightPreset> mForced;
  std::deque<Queued> mQueue;  ///< In order of beat.
  bool mSteady = false;       ///< The targets show the current preset alone.
  bool mIgnoreEvents = false;
};
