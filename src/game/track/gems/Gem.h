#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/obj/ObjPtr.h"

class GemManager;
class GemRepTemplate;
class RndGroup;
class Tail;
class TrackWidget;

/// How a gem can look. The configuration names a widget for each in each lane.
namespace gem_type {
inline Symbol Normal() { return "normal"; }
inline Symbol Star() { return "star"; }
inline Symbol Unison() { return "unison"; }
inline Symbol Tom() { return "tom"; }
inline Symbol Miss() { return "miss"; }
inline Symbol Invisible() { return "invisible"; }
}  // namespace gem_type

/// One note of the chart as the track shows it: a widget instance in each of its lanes and, for a
/// sustain, a tail in each. The gem manager owns it. Times are seconds unless they are called `ms`.
class Gem {
 public:
  /// With no `slots` it shows nothing.
  Gem(const GemManager& manager, const GameGem& note, uint8_t slots, float start, float end,
      bool hopo);
  Gem(Gem&&) noexcept;
  ~Gem();

  const GameGem& Note() const { return mNote; }
  int Slots() const { return mSlots; }
  float Start() const { return mStart; }
  float End() const { return mEnd; }
  bool HasSustain() const { return mEnd > mStart; }
  /// A sustain that has not been let go.
  bool CanBurn() const { return HasSustain() && !mReleased; }
  /// Whether there is still something to play.
  bool IsPending() const { return (!mHit || HasSustain()) && !mMissed && !mReleased; }
  /// Until its end has passed the near end of the track.
  bool OnScreen(float ms) const;

  /// It comes onto the track. Its tails go into `tailGroup`; without one it has none.
  void AddRep(GemRepTemplate& tmpl, RndGroup* tailGroup, Symbol type);
  /// It has left the track. The widgets drop its instances themselves.
  void RemoveRep();
  void Poll(float ms, float whammy, float bonusBlend);
  void SetType(Symbol type);
  void RemoveAllInstances();

  void Hit();
  void Miss();
  void Release();
  /// The sustain has been held up to this time.
  void BurnTo(float seconds) { mBurned = seconds - mStart; }
  void KillDuration();
  /// Makes it unplayed again.
  void Reset();

 private:
  bool HasSlot(int slot) const { return mSlots & SlotBit(slot); }
  void AddInstances(Symbol type);
  void AddInstance(Symbol type, int slot);

  const GemManager& mManager;
  GameGem mNote;
  float mStart;
  float mEnd;
  float mBurned = 0;  ///< How much of the sustain has been used up.
  uint8_t mSlots;
  bool mHopo;
  bool mHit = false;
  bool mMissed = false;
  bool mReleased = false;
  bool mInvisible = false;
  std::vector<ObjPtr<TrackWidget>> mWidgets;  ///< Those that hold its instances.
  std::vector<std::unique_ptr<Tail>> mTails;
};
