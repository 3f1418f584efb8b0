#pragma once

#include <vector>

#include "engine/math/Scalar.h"
#include "engine/obj/ObjPtr.h"

/// Which channels a send takes. Scenes hold these numbers.
enum SendChannels : int { kSendDefaultChannels = 0, kSendPlayerChannels = 2 };

/// Describes an audio effect and its place in a chain, whose stages rise from each send to its
/// next. Lives in a scene, or is owned by a player. FxSendKinds.h has the kinds.
///
/// A send is only data: it would act through the hooks below, and what we hear comes from WiiFX.
class FxSend : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("FxSend")

  FxSend* NextSend() const { return mNextSend; }
  int Stage() const { return mStage; }
  // These two drop a change that CheckChain refuses.
  virtual void SetNextSend(FxSend* next);
  void SetStage(int stage);
  void SetChannels(SendChannels channels);
  void SetInputGain(float db);

  /// Whether this send may feed `next` at that stage.
  bool CheckChain(const FxSend* next, int stage) const;
  /// Re-creates this send and all that feed it, and stops the sound effects that use them.
  void RebuildChain();
  /// Lets the first microphone be heard through this send.
  void TestWithMic();

  // Hooks for a back end that processes sends
  virtual void Recreate() {}
  virtual bool CanPushParameters() const { return true; }
  virtual void UpdateMix() {}
  virtual void OnParametersChanged() {}

  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override { LoadSend(in); }
  void Copy(const Vtn::Object* from, CopyType type) override;

 protected:
  FxSend() = default;

  /// False for a record that is too new, of which only the revision has been read.
  bool LoadSend(BinStream& in);
  void SetMix(float dryDb, float wetDb);

 private:
  std::vector<FxSend*> Feeders() const;
  void LoadMix(BinStream& in, int rev);

  ObjOwnerPtr<FxSend> mNextSend{this};
  int32_t mStage = 0;
  bool mBypass = false;
  float mDryGain = kSilentDb;
  float mWetGain = 0.0f;
  float mInputGain = 0.0f;
  SendChannels mChannels = kSendDefaultChannels;
  bool mRebuilding = false;  ///< Loading and copying can make a cycle.
};
