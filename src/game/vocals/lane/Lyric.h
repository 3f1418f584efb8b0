#pragma once

#include <memory>
#include <span>

#include "engine/math/Color.h"
#include "engine/math/Keys.h"
#include "engine/math/Vector.h"
#include "engine/system/String.h"

class RndLine;
class RndText;
struct LyricColors;
struct VocalNote;

/// A syllable on the lane, with the keys that move, colour and fade it. Keys are in ticks. A vocal
/// track owns it.
class Lyric {
 public:
  /// A chart's syllable as it is shown. A "-" joins it to the next, and a "=" is a real hyphen.
  static String Spell(std::string_view syllable, bool scrolling);

  /// `notes` are the syllable's own and those that it is held over.
  Lyric(std::unique_ptr<RndText> text, std::span<const VocalNote> notes);
  Lyric(Lyric&&) noexcept;
  ~Lyric();

  int StartTick() const { return mStartTick; }
  int EndTick() const { return mEndTick; }
  float EndMs() const { return mEndMs; }
  bool PitchNote() const { return mPitched; }
  float Width() const;
  float EndPos() const;

  void AddPosKey(float tick, const Vector3& position) { mPositions.Add(position, tick, false); }
  void AddColorKey(float tick, const Vtn::Color& color) { mColors.Add(color, tick, false); }
  void AddAlphaKey(float tick, float alpha) { mAlphas.Add(alpha, tick, false); }
  /// The steps of colour as the syllable begins and ends.
  void AddSungKeys(const LyricColors& colors);

  /// A tube that takes the syllable's colours, or null. It stays the track's.
  RndLine* Tube() const { return mTube; }
  void SetTube(RndLine* tube) { mTube = tube; }

  /// False once every key has passed.
  bool Poll(float ms);
  /// The lyric has no further use.
  std::unique_ptr<RndText> TakeText();

 private:
  std::unique_ptr<RndText> mText;
  RndLine* mTube = nullptr;
  int mStartTick;
  int mEndTick;
  float mEndMs;
  bool mPitched;

  Keys<Vector3> mPositions;
  Keys<Vtn::Color> mColors;
  Keys<float> mAlphas;
};
