#pragma once

#include <vector>

#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/world/lighting/PresetEntries.h"

class Character;
class EventTrigger;

/// A sequence of lighting keyframes, each of which gives every target (a spotlight, environment,
/// light or spotlight drawer) its values. It runs by its frame or, when manual, steps on request.
/// It lives in a venue, whose LightPresetManager plays it.
class LightPreset : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("LightPreset")

  static constexpr float kFramesPerBeat = 480;
  /// How long after it is asked for a change of lighting is complete.
  static constexpr float kLeadBeats = 4;

  /// A place between two keyframes: `t` of the way from `prev` to `next`.
  struct Position {
    static constexpr int kNone = -1;

    int prev = kNone;
    int next = 0;
    float t = 1;
  };

  LightPreset();
  ~LightPreset() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  void StartAnim() override;
  void SetFrame(float frame, float blend) override { SetFrameEx(frame, blend, false); }
  float EndFrame() override { return mEndFrame; }
  /// With `onlyIfChanged`, a frame that looks like the last one leaves the targets alone.
  void SetFrameEx(float frame, float weight, bool onlyIfChanged);
  Position GetKey(float frame) const;

  // The steps of manual presets wait in one queue, for whichever preset is playing.

  static void OnNext() { QueueStep(kStepNext); }
  static void OnPrev() { QueueStep(kStepPrev); }
  static void OnFirst() { QueueStep(kStepFirst); }
  static void ResetEvents();

  // What the manager chooses by

  Symbol Category() const { return mSettings.category; }
  const std::vector<Symbol>& Adjectives() const { return mSettings.adjectives; }
  bool SuitsExcitement(int level) const {
    return level >= mSettings.minExcitement && level <= mSettings.maxExcitement;
  }
  /// In frames.
  float FadeIn() const { return mSettings.fadeIn; }
  bool PlatformOk() const;

  LightHue* Hue() const { return mHue; }
  void SetHue(LightHue* hue);
  /// Captures a spotlight into every keyframe. `mask` is a SpotlightCapture.
  void SetSpotlight(Spotlight* spotlight, int mask);

 private:
  class Reader;

  enum Step : int { kStepPrev = -1, kStepFirst = 0, kStepNext = 1 };

  /// It holds for its duration and then fades into the next. Times are in frames.
  struct Keyframe {
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    String description;
    float duration = 0;
    float fadeOut = 0;
    float frame = -1;
  };

  /// One target through the preset.
  template <class Target, class Entry, class State = Entry>
  struct Track {
    explicit Track(Vtn::Object* owner) : target(owner) {}

    ObjOwnerPtr<Target> target;  ///< Never null.
    std::vector<Entry> keys;     ///< One for each keyframe.
    State state;                 ///< At the current frame.
  };

  struct Settings {
    bool looping = false;
    Symbol category;
    std::vector<Symbol> adjectives;
    float fadeIn = 0;
    int minExcitement = 0;
    int maxExcitement = 4;
    bool manual = false;
    bool locked = false;
    int platformOnly = 0;
  };

  /// Where a manual preset is, and the move that brought it there.
  struct Stepping {
    float startBeat = 0;
    int index = 0;
    int previous = Position::kNone;
    float blendStart = 0;
    float blendLength = 0;
  };

  /// A character that a preset of the type "target_animator" sets moving.
  struct Animator {
    struct Layer {
      Symbol anim;
      float amplitude = 0;
      float speed = 0;
      float phase = 0;
    };

    explicit Animator(Vtn::Object* owner) : character(owner) {}

    ObjPtr<Character> character;
    Layer base;
    Layer add;
  };

  template <class Visit>
  void ForEachTrackList(Visit visit) {
    visit(mSpotlights);
    visit(mEnvironments);
    visit(mLights);
    visit(mDrawers);
  }
  template <auto kMember>
  auto& Setting() {
    return mSettings.*kMember;
  }
  int NumKeyframes() const { return static_cast<int>(mKeyframes.size()); }
  bool HasKeyframe(int index) const { return index >= 0 && index < NumKeyframes(); }
  void Clear();
  bool SyncKeyframes(DataNode& value, DataArray* path, int index, PropOp op);
  void ReadAnimators();

  // LightPresetAnim.cpp

  static void QueueStep(Step step);
  void CacheFrames();
  void TakeDueStep();
  void AdvanceManual(Step step);
  Position ManualPosition() const;
  void ApplyState(int keyframe);
  /// `x` is the share of `prev`.
  void AnimateState(int prev, int next, float x);
  void Animate(float weight);

  // LightPresetTargets.cpp. Adding a target that is there already does nothing.

  void AddSpotlight(Spotlight* spotlight);
  void AddEnvironment(RndEnviron* env);
  void AddLight(RndLight* light);
  void AddSpotlightDrawer(SpotlightDrawer* drawer);
  void SyncNewSpotlights();
  void SyncKeyframeTargets();
  void InsertKeyframe(int index);
  void RemoveKeyframe(int index);
  void SetKeyframe(int index);
  void OnSetKeyframe(int index);
  void OnViewKeyframe(int index);

  std::vector<Keyframe> mKeyframes;
  float mEndFrame = 0;
  ObjList<Track<Spotlight, SpotlightEntryCompressed, SpotlightEntry>> mSpotlights{this};
  ObjList<Track<RndEnviron, EnvironmentEntry>> mEnvironments{this};
  ObjList<Track<RndLight, EnvLightEntry>> mLights{this};
  ObjList<Track<SpotlightDrawer, SpotlightDrawerEntry>> mDrawers{this};

  Settings mSettings;
  ObjPtr<EventTrigger> mTrigger{this};
  ObjPtr<LightHue> mHue{this};
  ObjPtr<EventTrigger> mBacklightEvent{this};
  ObjVector<Animator> mAnimators{this};

  Stepping mStepping;
  std::optional<Position> mShown;  ///< What the tracks' states were worked out for.
};
