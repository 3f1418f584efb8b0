#pragma once

#include <vector>

class Stream;

/// Plays some channels of a stream out of step with the rest: a stretch of a part from where a note
/// was hit, or a bend made by changing speed. They are silent while the track is off. Owned by the
/// song's mixer; make it before the stream learns its format.
class SlipTrack {
 public:
  SlipTrack(Stream* stream, int channel);

  /// Starts over, off, on a stream that has not learnt its format yet.
  void Init(Stream* stream);
  /// Turns the track off at the end of a chunk.
  void Poll();

  /// Plays the file from `startMs` to `endMs`, starting now.
  void PlayChunk(float startMs, float endMs);
  /// Plays in step with the stream, without an end.
  void ForceOn();
  /// Plays the file from `ms`, starting now.
  void VolumeOn(float ms);
  void VolumeOff();
  bool IsOn() const { return mOn; }

  /// Positive is ahead of the stream.
  void SetOffset(float ms);
  float GetCurrentOffset() const;
  /// How far the owner may let the offset go, in milliseconds either way.
  float MaxSlip() const { return mMaxSlipMs; }
  /// A factor on the stream's speed.
  void SetSpeed(float speed);

 private:
  static constexpr float kNoEnd = 0.0f;

  Stream* mStream = nullptr;
  std::vector<int> mChannels;
  float mEndMs = kNoEnd;  ///< On the stream's clock.
  float mMaxSlipMs = 0.0f;
  bool mOn = false;
};
