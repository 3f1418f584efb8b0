#pragma once

#include <memory>

#include "engine/synth/Synth.h"

class MicWii;

namespace platform {
class Mixer;
}

/// The audio system that sounds: it owns the mixer and the microphones, and knows the stream
/// formats. While it exists it is both TheSynth and TheWiiSynth.
///
/// It plays through the sound card, unless the machine has none or the clock is being stepped. Then
/// each Poll mixes what the clock has made due.
class SynthWii : public Synth {
 public:
  SynthWii();
  ~SynthWii() override;

  void Init() override;
  void Terminate() override;
  void Poll() override;

  /// Stops every voice for an interruption, or lets them go on. Pairs of calls nest.
  void PauseVoices(bool pause);
  void HomePauseVoices(bool pause) { PauseVoices(pause); }

  /// From Init to Terminate.
  platform::Mixer& GetMixer() { return *mMixer; }

  std::unique_ptr<Stream> NewStream(std::string_view name, float startMs = 0.0f,
                                    float bufferSeconds = 0.0f) override;
  std::unique_ptr<Stream> NewBufStream(std::span<const uint8_t> bytes, Symbol kind,
                                       float startMs = 0.0f) override;
  StreamFile NewStreamFile(std::string_view name) override;
  std::unique_ptr<StreamReader> NewStreamDecoder(File& file, StandardStream& stream,
                                                 Symbol kind) override;

  Mic* GetMic(int slot) override;
  int GetNumConnectedMics() override;
  void AssignUSBMic(int microphone, int user) override;
  void SetMicFX(bool on) override { mMicFX = on; }
  bool GetMicFX() const override { return mMicFX; }
  void SetMicVolume(float db) override { mMicVolume = db; }
  float GetMicVolume() const override { return mMicVolume; }
  void SetMono(bool on) override;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  std::unique_ptr<platform::Mixer> mMixer;
  std::vector<std::unique_ptr<MicWii>> mWiiMics;
  bool mMicFX = false;
  float mMicVolume = 0.0f;
};

/// Null with the null synthesiser.
extern SynthWii* TheWiiSynth;
