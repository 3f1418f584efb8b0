#pragma once

#include "engine/char/clips/CharClip.h"

/// One playing of a clip: where it is, and how far it has taken over from the clips before it. Its
/// CharDriver owns it.
class CharClipDriver {
 public:
  /// The time of one poll.
  struct Clock {
    float beat = 0;
    float deltaBeat = 0;
    float deltaSeconds = 0;
  };

  /// Without a start frame it begins at the clip's first, or in step with the beat.
  CharClipDriver(CharClip& clip, int playFlags, std::optional<float> startFrame);

  /// Null once the clip has been deleted.
  CharClip* Clip() const { return mClip; }
  /// With the clip's own for whatever was left open.
  int PlayFlags() const { return mPlayFlags; }
  bool Loops() const { return (mPlayFlags & kPlayLoopMask) != kPlayNoLoop; }
  /// How much it hides the clips before it: 0 while it waits, and then rising to 1.
  float Weight() const { return mWeight; }
  float Frame() const { return mFrame; }
  /// From here on it runs free of the beat.
  void SetFrame(float frame);

  bool Started() const { return mStarted; }
  /// Without `blend` it has its full weight at once.
  void Start(float beat, bool blend);
  /// Whether its turn has come, behind that clip.
  bool IsDue(const CharClipDriver& before, const Clock& clock) const;
  void Advance(const Clock& clock);

 private:
  void KeepStep(float beat);
  void KeepInClip();

  ObjPtr<CharClip> mClip;
  int mPlayFlags = 0;
  bool mInStep = false;
  bool mStarted = false;
  float mFrame = 0;
  float mFramesPlayed = 0;
  float mWeight = 0;
};
