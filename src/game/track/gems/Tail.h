#pragma once

#include <array>
#include <memory>

#include "engine/math/Color.h"
#include "engine/system/Symbol.h"

class GemRepTemplate;
class RndGroup;
class RndLine;
class RndMat;
class RndMesh;
class RndParticleSys;

/// The sustain of one lane of a gem, which owns it: a ribbon up the track. While the note is held a
/// wave runs along it, crossed by its mirror image, over a glowing line. The whammy bar makes the
/// wave wider and faster. Distances are track units from the gem.
class Tail {
 public:
  /// It goes into `parent` with its foot at (x, y). The tails of a chord share the ribbon of the
  /// `first`, which alone shapes it; the first itself passes null.
  struct Placement {
    int slot = 0;
    float x = 0;
    float y = 0;
    float length = 0;
    RndGroup* parent = nullptr;
    const Tail* first = nullptr;
  };

  /// The template must be complete, and outlive the tail.
  Tail(GemRepTemplate& tmpl, const Placement& placement, Symbol type);
  ~Tail();

  int Slot() const { return mSlot; }
  void MoveSlot(float x);
  void SetType(Symbol type);
  /// The part that is drawn.
  void SetDuration(float startY, float endY);
  /// Nothing is drawn from now on.
  void KillDuration();

  void Hit();
  void Miss() { Drop(kMissed); }
  void Release() { Drop(kReleased); }
  /// `whammy` is from 0 at rest to -1.
  void Poll(float ms, float whammy, float bonusBlend);

 private:
  enum State { kWaiting, kMissed, kHeld, kReleased };

  static constexpr int kHistorySize = 300;

  bool IsStar() const;
  /// Struck, whether or not it is still held.
  bool IsActive() const { return mState == kHeld || mState == kReleased; }
  void EnableDuration(RndMesh* shared);
  template <class T>
  void Adopt(T& part);
  void SetRibbonMat(RndMat* mat);
  void Drop(State state);

  /// Returns the amplitude of the last sample, or 0 if it took none.
  float SampleWobble(float whammy);
  /// How far the wave has moved the ribbon aside, so far along it.
  float WobbleAt(float y) const;
  float PollAlpha(float whammy);
  void PollParticles(float bonusBlend);
  void PollGlow(float amplitude, float bonusBlend);

  void SetupInitialVerts(float alpha);
  void UpdateVerts(float alpha, float bonusBlend);
  float FadeAt(float y) const;
  /// The row is `width` times as wide as the template's, and its alpha is the template's times the
  /// colour's.
  void SetRow(int row, float x, float y, const Vtn::Color& color, float width = 1);

  GemRepTemplate& mTemplate;
  int mSlot;
  Symbol mType;
  State mState = kWaiting;
  float mStartY = 0;
  float mEndY = 0;

  std::unique_ptr<RndGroup> mGroup;
  std::unique_ptr<RndLine> mGlow;
  std::unique_ptr<RndMesh> mRibbon;  ///< Null, with the two below, once it has been killed.
  std::unique_ptr<RndMesh> mMirror;
  std::unique_ptr<RndParticleSys> mParticles;
  bool mPooled = false;  ///< The ribbon is the template's, and this tail shapes it.

  std::array<float, kHistorySize> mHistory{};  ///< A ring of the wave's samples.
  int mNewest = 0;
  float mPhase = 0;
  // The whammy bar, smoothed in two ways.
  float mWobbleWhammy = 0;
  float mAlphaWhammy = 0;
  float mGlowScale = 1;
};
