#pragma once

#include <memory>

#include "engine/obj/Object.h"
#include "engine/os/file/FilePath.h"
#include "engine/synth/voice/SampleData.h"
#include "engine/system/Platform.h"

class Loader;
class SampleInst;

/// A raw sound in a sound bank: its data, the file that this came from, and how it loops. The class
/// that can play it is SynthSampleWii.
class SynthSample : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("SynthSample")

  static void Init();

  SynthSample();
  ~SynthSample() override;

  /// One that has not been started, or null when there is nothing to play.
  virtual std::unique_ptr<SampleInst> NewInst();
  virtual float LengthMs() const { return 0.0f; }

  /// Loads the data at once.
  void SetFile(std::string_view name);

  // Instances made from now on follow these. The loop always runs to the end of the data.
  void SetIsLooped(bool looped) { mLooped = looped; }
  void SetLoopStartSamp(int frame) { mLoopStart = frame; }
  void SetLoopEndSamp(int frame) { mLoopEnd = frame; }
  bool GetIsLooped() const { return mLooped; }
  int GetLoopStartSamp() const { return mLoopStart; }

  const SampleData& GetSampleData() const { return mData; }
  int GetSampleRate() const { return mData.SampleRate(); }
  SampleData::Format GetFormat() const { return mData.GetFormat(); }
  /// The bytes that the sample would take on a platform.
  int GetPlatformSize(Platform platform) const;

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  static constexpr int kEndOfData = -1;

  /// Replaces the data by that of the file.
  void Sync();
  String OnBankSize(Platform platform) const;

  FilePath mFile;
  bool mLooped = false;
  int32_t mLoopStart = 0;
  int32_t mLoopEnd = kEndOfData;
  SampleData mData;
  /// From PreLoad to PostLoad, so that the file arrives while the rest of the scene is read.
  std::unique_ptr<Loader> mLoader;
};
