#pragma once

#include <string_view>

#include "engine/synth/FXCore.h"
#include "engine/synth/FaderGroup.h"

class FxSend;
struct ADSR;

/// A sound of one or more channels that plays from a file or from memory, and has a clock that
/// tells how far it has got. TheSynth makes streams; whoever asked for one owns it.
///
/// Levels are in dB, pans run from -1 (left) to 1, and times are milliseconds of the file.
/// Operations on a channel that the stream does not have do nothing.
class Stream {
 public:
  /// Virtual channels included.
  static constexpr int kMaxChannels = 32;
  /// As a jump point: the end of the data.
  static constexpr float kStreamEnd = -0x1p-23f;

  Stream();
  Stream(const Stream&) = delete;
  Stream& operator=(const Stream&) = delete;
  virtual ~Stream() = default;

  /// The file cannot be played, or no further.
  virtual bool Fail() const { return false; }
  /// Enough is buffered for Play.
  virtual bool IsReady() const = 0;
  virtual bool IsFinished() const = 0;
  virtual bool IsPlaying() const = 0;
  virtual bool IsPaused() const { return false; }
  /// 0 until the format is known.
  virtual int GetNumChannels() const = 0;
  /// kMaxChannels until the format is known.
  virtual int GetNumChanParams() const = 0;

  virtual void Play() = 0;
  /// Pauses: Play goes on from the same place.
  virtual void Stop() = 0;
  /// Buffers again from another time, with the settings kept. Play it again once it is ready.
  virtual void Resync(float ms) = 0;
  virtual void Fill() {}
  virtual bool FillDone() const { return true; }
  virtual void EnableReads(bool on) = 0;

  /// The start time plus all that has been played, as of the last poll: it runs on across jumps.
  virtual float GetTime() const = 0;
  virtual float GetFilePos() const { return 0.0f; }
  virtual float GetFileLength() const { return 0.0f; }

  virtual void SetSpeed(float speed) = 0;
  virtual float GetSpeed() const = 0;

  /// At `fromMs`, goes on from `toMs`. In the same file that makes a loop until ClearJump. Another
  /// file is named without its extension, is of the same format, and is jumped to once.
  virtual void SetJump(float fromMs, float toMs, std::string_view file = {}) = 0;
  virtual void ClearJump() = 0;

  /// The faders of the whole stream, the master fader among them.
  FaderGroup& Faders() { return mFaders; }
  void SetVolume(float db);

  /// A channel's level is the sum of these, which includes the sum of Faders().
  virtual FaderGroup& ChannelFaders(int channel) = 0;
  virtual void SetVolume(int channel, float db) = 0;
  virtual float GetVolume(int channel) const = 0;
  virtual void SetPan(int channel, float pan) = 0;
  virtual float GetPan(int channel) const = 0;
  virtual void SetADSR(int /*channel*/, const ADSR&) {}
  virtual void SetStereoPair(int /*left*/, int /*right*/) {}
  /// Makes the channel keep its pitch at the speed that the stream has now.
  virtual void SetPitchShift(int /*channel*/, bool /*on*/) {}

  /// Only once the format is known.
  virtual void SetFX(int channel, bool on) = 0;
  virtual bool GetFX(int channel) const = 0;
  /// These two take effect when the format next becomes known.
  virtual void SetFXCore(int channel, FXCore core) = 0;
  virtual void SetFXSend(int /*channel*/, FxSend*) {}
  virtual FXCore GetFXCore(int channel) const = 0;

  /// Before the format is known. Such a channel is heard only from SetSlipOffset to SlipStop, and
  /// can be out of step with the rest: see SlipTrack.
  virtual void EnableSlipStreaming(int channel) = 0;
  virtual void SetSlipOffset(int channel, float ms) = 0;
  virtual void SlipStop(int channel) = 0;
  virtual float GetSlipOffset(int channel) const = 0;
  /// A factor on the stream's speed.
  virtual void SetSlipSpeed(int channel, float speed) = 0;

  /// Before the format is known. They come after the file's channels, and RemapChannel fills them.
  virtual void AddVirtualChannels(int /*count*/) {}
  virtual void RemapChannel(int /*source*/, int /*destination*/) {}

 protected:
  /// The local fader that SetVolume moves, in the stream's group and in each channel's.
  static constexpr const char* kDefaultFader = "_default";

 private:
  FaderGroup mFaders{nullptr};
};
