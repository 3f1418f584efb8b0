#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "game/vocals/analysis/PitchDetector.h"
#include "game/vocals/analysis/SpeechAnalysis.h"
#include "game/vocals/analysis/VocalInterpreter.h"

class Mic;

/// Listens to one of TheSynth's microphone slots, and once a frame works out the singer's loudness
/// and either their pitch or the shape of their speech. A local singer's vocal player owns it.
///
/// Two script variables help with tuning: $playback_file names a WAVE file to hear in place of the
/// microphone, in time with the song, and $do_record saves what was heard as kRecordingFile.
class MurvoMic {
 public:
  enum ProcessMode : int { kPitchMode = 0, kSpeechMode = 1 };

  static constexpr int kNoSlot = -1;
  /// In the user's folder.
  static constexpr const char* kRecordingFile = "mic_recording.wav";

  explicit MurvoMic(int slot);
  MurvoMic(const MurvoMic&) = delete;
  MurvoMic& operator=(const MurvoMic&) = delete;
  ~MurvoMic();

  /// Once a frame, after the audio system's poll.
  void Update();

  /// A note number; 0 for none, and -1 before the first Update.
  float Pitch() const { return mPitch; }
  /// Smoothed, from 0 to 1.
  float Loudness() const { return mLoudness; }
  /// Of the last frame in speech mode.
  const SpeechAnalysis& Speech() const { return mSpeech; }

  void setProcessMode(ProcessMode mode) { mMode = mode; }
  /// Scales the level that counts as full loudness.
  void SetVolumeClamp(float clamp) { mVolumeClamp = clamp; }
  /// Of the monitor.
  void SetMute(bool mute);

  /// With no name, or a file that cannot be used, it listens to the microphone. Returns the rate.
  int SetInputFile(std::string_view name);
  /// Rewinds an input file.
  void StartDetection();
  int GetDataSampleRate() const { return mSampleRate; }

 private:
  struct InputFile {
    int sampleRate = 0;
    std::vector<int16_t> samples;
    size_t frameBegin = 0;  ///< The next Update hears from here up to frameEnd.
    size_t frameEnd = 0;
  };

  static std::optional<InputFile> ReadInputFile(std::string_view name);

  Mic* GetMic() const;
  void UpdateFromMic();
  void UpdateFromFile();
  void Analyze(std::span<const int16_t> samples);
  void Record(int droppedSamples, std::span<const int16_t> samples);

  int mSlot;
  int mSampleRate = 0;
  ProcessMode mMode = kPitchMode;
  float mVolumeClamp = 1.0f;
  std::optional<InputFile> mInputFile;
  std::optional<std::vector<int16_t>> mRecording;
  std::optional<PitchDetector> mPitchDetector;
  std::optional<VocalInterpreter> mInterpreter;

  float mPitch = -1.0f;
  float mLoudness = 0.0f;
  SpeechAnalysis mSpeech;
};
