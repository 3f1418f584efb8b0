#pragma once

#include <vector>

#include "engine/obj/ObjPtr.h"

class Message;
class RndDir;
class TrackConfig;
struct GameGem;

/// The target at the foot of one lane. The game only names events; the script type of the smasher's
/// scene decides what they look like. Without a scene it ignores them.
class GemSmasher {
 public:
  GemSmasher(int slot, RndDir* scene);

  int Slot() const { return mSlot; }
  bool Null() const { return !mScene; }
  RndDir* GetDir() const { return mScene; }

  void Send(Symbol event) const;
  void SetShowing(bool on) const;
  void SetGlowing(bool on) const;
  bool Glowing() const;
  /// Thins the sparks out, for a crowded screen.
  void SetLOD() const;

 private:
  void Send(const Message& msg) const;

  int mSlot;
  ObjPtr<RndDir> mScene;
};

/// The five smashers of a gem track, and the sustain that burns on them. The gem manager owns it.
/// A slot of -1 stands for all.
class NowBar {
 public:
  static constexpr int kNoGem = -1;
  static constexpr int kAllSlots = -1;

  enum HitFlags : int {
    kSpotlightHit = 2,
    kPhraseEndHit = 4,  ///< With kSpotlightHit: the last gem of its phrase.
  };

  /// `plate` holds the smashers' scenes, and may be null.
  NowBar(ObjectDir* plate, const TrackConfig& config);

  /// Null for a slot outside the lanes.
  const GemSmasher* FindSmasher(int slot) const;
  int BurningGem() const { return mBurningGem; }

  /// `tom` tells a drum from a cymbal in the lanes that can be either.
  void Hit(int gem, const GameGem& note, bool tom, bool coda, int flags);
  void Miss(int slot);
  void StopBurning();
  void PopSmasher(int slot) const;
  void SetSmasherGlowing(int slot, bool on) const;
  void Reset();

 private:
  Symbol HitEvent(const GameGem& note, bool tom, bool coda, int flags) const;
  void SendToAll(Symbol event) const;

  const TrackConfig& mConfig;
  std::vector<GemSmasher> mSmashers;  ///< By slot.
  int mBurningGem = kNoGem;
  bool mBurning = false;
};
