#pragma once

#include <memory>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/trigger/TriggerSound.h"
#include "engine/synth/FaderGroup.h"
#include "engine/synth/SynthPollable.h"

class SeqInst;

/// A playable sound in a bank. Each play makes an instance, which the sequence owns and deletes
/// once it has finished; any number may sound at once. Volumes are in dB, transpositions in
/// semitones.
class Sequence : public TriggerSound, public SynthPollable {
 public:
  /// Registers the wait and the groups.
  static void Init();

  ~Sequence() override;

  void Play(float volume = 0.0f, float pan = 0.0f, float transpose = 0.0f);
  void PlayTriggered() override { Play(); }
  /// Stops every instance. The next polls delete them.
  void Stop();
  /// An instance for the caller to set up and start, or null. Hold it in an ObjPtr; deleting it is
  /// allowed, and cuts its sound.
  SeqInst* MakeInst();
  const ObjPtrList<SeqInst>& Instances() const { return mInstances; }

  FaderGroup& Faders() { return mFaders; }

  // Each instance draws its own offsets from average - spread up to average + spread.
  float GetAvgVolume() const { return mAvgVolume; }
  float GetVolSpread() const { return mVolSpread; }
  float GetAvgTranspose() const { return mAvgTranspose; }
  float GetTransposeSpread() const { return mTransposeSpread; }
  float GetAvgPan() const { return mAvgPan; }
  float GetPanSpread() const { return mPanSpread; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 protected:
  Sequence();

  virtual std::unique_ptr<SeqInst> MakeInstImpl() = 0;
  void SynthPoll() override;
  void LoadAveragesAndSpreads(BinStream& in);

 private:
  void OnPlay(DataArray* msg);

  ObjPtrList<SeqInst> mInstances{this};
  float mAvgVolume = 0.0f;
  float mVolSpread = 0.0f;
  float mAvgTranspose = 0.0f;
  float mTransposeSpread = 0.0f;
  float mAvgPan = 0.0f;
  float mPanSpread = 0.0f;
  FaderGroup mFaders{this};
  bool mMakingInst = false;  ///< So that a group which holds itself comes to an end.
};

/// One playing of a sequence, which owns it.
class SeqInst : public Vtn::Object {
 public:
  void Start();
  bool Started() const { return mStarted; }
  virtual void Stop() = 0;
  virtual bool IsRunning() const = 0;
  virtual void Poll() {}

  void SetVolume(float db);
  /// Passes on the volume, with the present levels of the sequence's faders.
  virtual void UpdateVolume() = 0;
  virtual void SetPan(float pan) = 0;
  virtual void SetTranspose(float semitones) = 0;

 protected:
  explicit SeqInst(Sequence& owner);

  virtual void StartImpl() = 0;

  float FadedVolume() const { return mVolume + mOwner.Faders().GetVal(); }
  float RandomVolume() const { return mRandomVolume; }
  float RandomPan() const { return mRandomPan; }
  float RandomTranspose() const { return mRandomTranspose; }

 private:
  Sequence& mOwner;
  // Drawn in this order.
  const float mRandomVolume;
  const float mRandomPan;
  const float mRandomTranspose;
  float mVolume = 0.0f;
  bool mStarted = false;
};

/// Draws nothing from the shared generator when there is no spread.
float RandomVal(float average, float spread);
