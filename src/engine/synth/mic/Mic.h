#pragma once

#include <cstdint>
#include <span>

#include "engine/obj/Message.h"

class FxSend;

/// One of TheSynth's microphone slots: it captures sound, and can play it back to the singer.
class Mic {
 public:
  enum Type : int { kDisconnected = 0, kUSBMic = 2 };

  virtual ~Mic() = default;

  /// Applies the "mic" section of the configuration.
  void Set(const DataArray* config);

  // Capture

  virtual void Start() = 0;
  virtual void Stop() = 0;
  virtual bool IsRunning() const = 0;
  virtual Type GetType() const = 0;
  /// The mono samples captured in the last frame. They last until the next poll.
  virtual std::span<const int16_t> GetBuf() = 0;
  /// How many were lost before those.
  virtual int GetDroppedSamples() { return 0; }
  virtual int GetSampleRate() const = 0;
  /// From 0 to 1.
  virtual void SetGain(float gain) = 0;
  virtual float GetGain() const = 0;

  // The monitor, through which singers hear themselves

  virtual void StartPlayback() {}
  virtual void StopPlayback() {}
  virtual bool IsPlaying() const { return false; }
  virtual void SetMute(bool) {}
  /// From -12, which is silence, to 0.
  virtual void SetVolume(float /*db*/) {}
  virtual void SetFxSend(FxSend*) {}

  // Features of other kinds of microphone, such as headsets

  virtual void SetDMA(bool) {}
  virtual bool GetDMA() const { return false; }
  virtual void SetEarpieceVolume(float) {}
  virtual float GetEarpieceVolume() const { return 0.0f; }
  virtual void SetCompressor(bool) {}
  virtual bool GetCompressor() const { return false; }
  virtual void SetCompressorParam(float) {}
  virtual float GetCompressorParam() const { return 0.0f; }
  virtual void SetChangeNotify(bool) {}
  virtual bool IsUserTalking() const { return false; }
  virtual float PercentTalking() const { return 0.0f; }
};

/// Sent to the object "ui" when a slot's microphone is plugged in or pulled out.
struct MicrophonesChangedMsg : Message {
  static constexpr char kType[] = "microphones_changed";
  using Message::Message;
  MicrophonesChangedMsg() : Message(kType, 1) {}
};
