#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/obj/Object.h"
#include "engine/rnd/RndOverlay.h"
#include "engine/synth/FXCore.h"
#include "engine/system/Platform.h"

class Fader;
class File;
class Mic;
class StandardStream;
class Stream;
class StreamReader;

/// The audio system, "synth" to scripts: it knows the sound banks, owns the master faders and the
/// microphones, and makes streams. SynthInit makes the one instance, TheSynth.
///
/// This class is itself a complete system that makes no sound; SynthWii is the one that does.
class Synth : public Vtn::Object, public RndOverlay::Callback {
 public:
  /// An audio file and its format, which is its extension.
  struct StreamFile {
    std::unique_ptr<File> file;
    Symbol kind;
  };

  /// The back end for this machine.
  static std::unique_ptr<Synth> New();
  /// Where the converted copy of a WAVE file lies: a/gen/b.wav_wii for a/b.wav. Empty for no path.
  static String CacheWav(std::string_view path);

  Synth();
  ~Synth() override;

  /// A back end that fails is replaced by the silent system.
  virtual bool Fail() const { return false; }
  virtual void Init();
  virtual void Terminate();
  /// Once a frame.
  virtual void Poll();

  // Levels, in dB

  /// In the group of every stream and sound effect.
  Fader* MasterFader() const { return mMasterFader.get(); }
  /// In the group of every sound effect.
  Fader* SfxFader() const { return mSfxFader.get(); }
  void SetMasterVolume(float db);
  float GetMasterVolume() const;

  // Sound banks, which are searched in the order of their registration

  void RegisterBank(ObjectDir* bank);
  void UnregisterBank(ObjectDir* bank);
  /// The first T of that name, or null.
  template <class T = Vtn::Object>
  T* Find(std::string_view name) const {
    for (ObjectDir* bank : mBanks) {
      if (T* object = dynamic_cast<T*>(FindInBank(*bank, name))) return object;
    }
    return nullptr;
  }
  /// Plays the first sequence of that name, if there is one.
  void Play(std::string_view name);
  void StopAllSfx();
  void PauseAllSfx(bool pause);
  /// In place of a resume: what the pause cut off is not heard again, and what came since plays on.
  void StopPausedSfx();

  // Streams

  /// `name` has no extension. A buffer length of 0 is the configured one. Null when there is no
  /// file.
  virtual std::unique_ptr<Stream> NewStream(std::string_view name, float startMs = 0.0f,
                                            float bufferSeconds = 0.0f);
  /// The bytes must outlive the stream.
  virtual std::unique_ptr<Stream> NewBufStream(std::span<const uint8_t> bytes, Symbol kind,
                                               float startMs = 0.0f);
  /// When there is no such file, a few zeros of the kind kFakeKind.
  virtual StreamFile NewStreamFile(std::string_view name);
  /// Null for a kind that cannot be decoded.
  virtual std::unique_ptr<StreamReader> NewStreamDecoder(File& file, StandardStream& stream,
                                                         Symbol kind);
  static constexpr const char* kFakeKind = "fake";

  // Microphones

  int GetNumMics() const { return mNumMics; }
  /// Applies the "mic" section of the configuration.
  void SetMic(const DataArray* config);
  /// A slot is a pad number. Null for one that does not exist.
  virtual Mic* GetMic(int slot);
  void StopAllMics();
  void StopPlaybackAllMics();
  virtual void SetMicFX(bool) {}
  virtual bool GetMicFX() const { return false; }
  virtual void SetMicVolume(float /*db*/) {}
  virtual float GetMicVolume() const { return 0.0f; }
  virtual void SuspendMics() {}
  virtual void ResumeMics() {}
  virtual int GetNumConnectedMics() { return 0; }
  /// Stops a USB microphone and moves it to the slot of a user's pad; for user -1, to none.
  virtual void AssignUSBMic(int /*microphone*/, int /*user*/) {}
  virtual bool PadHasMic(int /*pad*/) const { return false; }
  virtual bool DidMicsChange() const { return false; }
  virtual void ResetMicsChanged() {}

  // Settings for back ends with fixed effect cores and output modes. Ours uses WiiFX instead.

  /// Applies the "fx" section of the configuration.
  void SetFX(const DataArray* config);
  virtual void SetFXMode(int /*core*/, FXMode) {}
  virtual FXMode GetFXMode(int /*core*/) const { return kFXModeOff; }
  virtual void SetFXVolume(int /*core*/, float) {}
  virtual float GetFXVolume(int /*core*/) const { return 0.0f; }
  virtual void SetFXDelay(int /*core*/, float) {}
  virtual float GetFXDelay(int /*core*/) const { return 0.0f; }
  virtual void SetFXFeedback(int /*core*/, float) {}
  virtual float GetFXFeedback(int /*core*/) const { return 0.0f; }
  virtual void SetFXChain(bool) {}
  virtual bool GetFXChain() const { return false; }
  virtual void SetDolby(bool, bool) {}
  virtual void SetMono(bool) {}
  virtual void EnableLevels(bool) {}

  // Memory budgets, in bytes

  /// Of the samples in a directory and below it; 0 for null.
  int GetSampleMem(ObjectDir* dir, Platform platform) const;
  int GetFXOverhead() const;
  int GetSPUOverhead() const;

  // The debug overlay, which lists the sound effects that are playing

  void ToggleHud();
  float UpdateOverlay(RndOverlay* overlay, float y) override;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  static Vtn::Object* FindInBank(ObjectDir& bank, std::string_view name);
  void OnPassToBankObject(DataArray* msg);

  int mNumMics = 0;
  bool mMuted = false;
  std::vector<std::unique_ptr<Mic>> mMics;
  std::vector<ObjectDir*> mBanks;
  std::unique_ptr<Fader> mMasterFader;
  std::unique_ptr<Fader> mSfxFader;
};

extern Synth* TheSynth;

/// Needs the configuration, the load manager and the main directory.
void SynthInit();
void SynthTerminate();

/// The speed that transposes a sound by this many semitones.
float CalcSpeedFromTranspose(float semitones);
