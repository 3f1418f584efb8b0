#pragma once

#include <memory>
#include <vector>

#include "engine/synth/FXCore.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/synth/voice/ADSR.h"

class FxSend;
class SampleInst;
class SynthSample;

/// One sample of a sound effect, and how it is played.
struct SfxMap {
  explicit SfxMap(Vtn::Object* owner) : sample(owner) {}

  /// `rev` is that of the sound effect's record.
  void Load(BinStream& in, int rev);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  ObjPtr<SynthSample> sample;
  float volume = 0.0f;
  float pan = 0.0f;
  float transpose = 0.0f;
  FXCore fxCore = kFXCoreNone;
  ADSR adsr;
};

/// The sequence that makes sound: it plays the samples of all its maps together, under the master
/// and sound-effect faders. Lives in a bank.
class Sfx : public Sequence {
 public:
  OBJ_CLASS_NAME("Sfx")

  Sfx();

  bool IsPlaying() const;
  void Pause(bool pause);
  void StopPaused();

  FxSend* Send() const { return mSend; }
  /// Instances that are playing follow.
  void SetSend(FxSend* send);
  const std::vector<SfxMap>& Maps() const { return mMaps; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  std::unique_ptr<SeqInst> MakeInstImpl() override;

  ObjVector<SfxMap> mMaps{this};
  ObjPtr<FxSend> mSend{this};
};

/// One playing of a sound effect. It owns a sample instance for each map that can be played.
class SfxInst : public SeqInst {
 public:
  explicit SfxInst(Sfx& sfx);
  ~SfxInst() override;

  void Stop() override;
  bool IsRunning() const override;
  void Pause(bool pause);
  bool IsPaused() const { return mPaused; }

  void UpdateVolume() override;
  void SetPan(float pan) override;
  void SetTranspose(float semitones) override;
  void SetSpeed(float speed);
  void SetSend(FxSend* send);

 private:
  void StartImpl() override;

  std::vector<std::unique_ptr<SampleInst>> mSamples;
  bool mPaused = false;
};
