#pragma once

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/synth/FXCore.h"
#include "game/play/player/DeployReverb.h"

class FxSend;

/// The effects on a guitarist's part: the scene of sends that a song may tune, the preset that the
/// guitar's switch chooses, and the reverb of deployed energy. The gem player owns it.
class GuitarFx : public Vtn::Object {
 public:
  static constexpr int kNumEffects = 5;
  static constexpr int kDefaultEffect = 4;

  explicit GuitarFx(TrackType type) : mTrackType(type) {}
  ~GuitarFx() override;

  /// `fxParams` is that entry of the song's audio record, or null.
  void Load(DataArray* fxParams);
  void PostLoad();
  using Vtn::Object::Load;
  using Vtn::Object::PostLoad;
  /// The head of the chain of sends, or null.
  FxSend* GetFxSend() const;

  /// Chooses the effect bus, and puts a preset on it at once.
  void Start(FXCore core, int effect);
  /// Once a frame. A new `effect` is applied when the switch has come to rest. The part, which is
  /// `track`, goes through the effect only while the player deploys or solos.
  void Poll(int track, int effect, bool deploying, bool solo);

 private:
  void PollEffect(int effect);
  void ApplyEffect(int effect);

  TrackType mTrackType = kTrackNone;
  DataArrayPtr mParams;
  ObjDirPtr<ObjectDir> mScene;
  FXCore mCore = kFXCore1;
  int mAppliedEffect = -1;
  int mWantedEffect = -1;
  int mSettlePolls = 0;
  DeployReverb mReverb;
  bool mRouted = false;
};
