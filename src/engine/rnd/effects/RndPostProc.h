#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/PostProcessor.h"
#include "engine/rnd/effects/RndColorXfm.h"

class RndTex;

/// Adjustments to the depth of field of every camera shot, which scripts set through the renderer.
struct DOFOverrideParams {
  float depthScale = 1;
  float depthOffset = 0;
  float minScale = 1;
  float minOffset = 0;
  float maxScale = 1;
  float maxOffset = 0;
  float widthScale = 1;
};

/// One complete look of the world's picture: bloom, colour, flicker, grain and trails. It lives in
/// a scene. At most one is current, and the back end's subclass draws what that one asks for.
class RndPostProc : public virtual Vtn::Object, public PostProcessor {
 public:
  OBJ_CLASS_NAME("PostProc")

  struct Bloom {
    Vtn::Color color{1, 1, 1, 0};
    float threshold = 1;
    float size = 7;
    float intensity = 0;
  };

  struct Noise {
    Vector2 baseScale{32, 24};     ///< How often the map repeats across the screen.
    float layerFactor = 1.35914f;  ///< The second layer's scale, against the first.
    float intensity = 0;
    bool stationary = false;
  };

  /// The hall of time: earlier pictures linger behind the present one.
  struct Trail {
    float rate = 0;
    Vtn::Color color{1, 1, 1, 0};
    float mix = 0;
    bool solid = false;
  };

  static inline DOFOverrideParams sDOFOverride;

  static RndPostProc* Current() { return sCurrent; }
  /// Leaves no settings current.
  static void Reset();
  /// For what takes a step in each poll: how many a second the current settings imitate, if that
  /// `mayImitate`, or else how many there are.
  static float StepsPerSecond(bool mayImitate = true);

  RndPostProc();
  ~RndPostProc() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  /// The record after its revision and object part.
  void LoadRev(BinStream& in, int rev);

  /// Makes these settings current. The old ones are sent "unselected", and these "selected".
  virtual void Select();
  /// Advances the flicker and the blend with the previous frame.
  void DoPost() override;

  /// Sets what can be blended to part of the way from `start` to `end`.
  void Interpolate(const RndPostProc& start, const RndPostProc& end, float t);
  /// Takes what cannot be blended.
  void TakeMaps(const RndPostProc& from);

  const Bloom& GetBloom() const { return mLook.bloom; }
  const Noise& GetNoise() const { return mLook.noise; }
  RndTex* NoiseMap() const { return mNoiseMap; }
  const Trail& GetTrail() const { return mLook.trail; }
  bool HallOfTime() const { return mLook.trail.rate != 0; }
  void SetHallOfTimeRate(float rate) { mLook.trail.rate = rate; }
  RndColorXfm& ColorXfm() { return mLook.colorXfm; }
  const RndColorXfm& ColorXfm() const { return mLook.colorXfm; }
  bool ColorXfmEnabled() const { return mLook.colorXfm.HasEffect(); }
  /// What the picture's brightness is multiplied by in this frame.
  float FlickerFactor() const { return mFlicker.factor; }
  bool BlendPrevious() const { return mLook.blendThreshold < 1 && mLook.blendDuration > 0; }
  bool Distort() const { return mLook.distortionScale > 0; }
  /// The rate at which simulations should appear to run; none when not above 0.
  float EmulateFPS() const { return mLook.emulateFps; }

 private:
  /// The settings that are plain values.
  struct Look {
    Bloom bloom;
    RndColorXfm colorXfm;
    Vector2 flickerIntensity;
    Vector2 flickerSeconds{0.001f, 0.007f};
    Noise noise;
    Trail trail;
    float emulateFps = 30;
    // Scenes and scripts carry these, but no pass draws them.
    float numLevels = 0;
    float minIntensity = 1;
    float mirror = 0;
    float blendThreshold = 1;
    float blendDuration = 0;
    float distortionScale = 0;
  };

  /// Eases from one random depth to the next.
  struct Flicker {
    float elapsed = 0;
    float period = 0;
    float start = 0;
    float target = 0;
    float factor = 1;
  };

  void UpdateTimeDelta();
  void UpdateModulation();
  void UpdateBlendPrevious();
  void LoadBloom(BinStream& in, int rev);
  void LoadColorAndGrain(BinStream& in, int rev);
  void LoadLevels(BinStream& in, int rev);

  static inline RndPostProc* sCurrent = nullptr;

  Look mLook;
  ObjPtr<RndTex> mLuminanceMap{this};
  ObjPtr<RndTex> mNoiseMap{this};

  Flicker mFlicker;
  Vector3 mBlendWeights{1, 1, 0};  ///< Of the previous frame: amount, rate, and a third.
  float mLastSeconds = 0;
  float mDeltaSeconds = 0;
};
