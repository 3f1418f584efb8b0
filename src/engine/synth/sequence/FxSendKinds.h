#pragma once

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/sequence/FxParams.h"
#include "engine/synth/sequence/FxSend.h"

/// A send with the parameters of one kind of effect, which code and scripts set as properties.
template <class Params>
class FxSendKind : public FxSend {
 public:
  const Params& Parameters() const { return mParams; }

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override {
    if (index == path->Size()) return true;
    if (!mParams.SyncProperty(value, path, index, op)) {
      return FxSend::SyncProperty(value, path, index, op);
    }
    if (!IsReadOp(op)) OnParametersChanged();
    return true;
  }

  void Load(BinStream& in) override {
    const int rev = in.Get<int32_t>();
    if (!AcceptsRevision(rev) || !LoadSend(in)) return;
    LoadParams(in, rev);
    OnParametersChanged();
  }

  void Copy(const Vtn::Object* from, CopyType type) override {
    FxSend::Copy(from, type);
    if (const auto* send = dynamic_cast<const FxSendKind*>(from)) mParams = send->mParams;
  }

 protected:
  /// Most kinds read a record that is newer than they know in their newest layout.
  virtual bool AcceptsRevision(int) const { return true; }
  virtual void LoadParams(BinStream& in, int rev) = 0;

  Params mParams;
};

class FxSendChorus : public FxSendKind<ChorusParams> {
 public:
  OBJ_CLASS_NAME("FxSendChorus")

  FxSendChorus();

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendFlanger : public FxSendKind<FlangerParams> {
 public:
  OBJ_CLASS_NAME("FxSendFlanger")

  FxSendFlanger();

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendFeedback : public FxSendKind<FeedbackParams> {
 public:
  OBJ_CLASS_NAME("FxSendFeedback")

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendReverb : public FxSendKind<ReverbParams> {
 public:
  OBJ_CLASS_NAME("FxSendReverb")

  FxSendReverb();

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendDelay : public FxSendKind<DelayParams> {
 public:
  OBJ_CLASS_NAME("FxSendDelay")

  FxSendDelay();

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendDistortion : public FxSendKind<DistortionParams> {
 public:
  OBJ_CLASS_NAME("FxSendDistortion")

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendCompress : public FxSendKind<CompressParams> {
 public:
  OBJ_CLASS_NAME("FxSendCompress")

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendEQ : public FxSendKind<EQParams> {
 public:
  OBJ_CLASS_NAME("FxSendEQ")

 private:
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendPitchShift : public FxSendKind<PitchShiftParams> {
 public:
  OBJ_CLASS_NAME("FxSendPitchShift")

 private:
  bool AcceptsRevision(int rev) const override { return rev <= 1; }
  void LoadParams(BinStream& in, int rev) override;
};

class FxSendWah : public FxSendKind<WahParams> {
 public:
  OBJ_CLASS_NAME("FxSendWah")

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  void LoadParams(BinStream& in, int rev) override;

  float mBeatFrac = 0.0f;  ///< Changes as a song plays, and is neither loaded nor copied.
};
