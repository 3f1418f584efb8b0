#pragma once

#include "engine/system/String.h"
#include "engine/system/Symbol.h"

/// The lanes of a gem track. On drums, lane 0 is the kick.
inline constexpr int kNumTrackSlots = 5;
inline constexpr int kKickSlot = 0;
inline constexpr int kCrashSlot = 4;

constexpr bool IsTrackSlot(int slot) { return slot >= 0 && slot < kNumTrackSlots; }

/// Where a left-handed drummer has a pad: the kick stays and the others change sides.
constexpr int MirrorDrumSlot(int slot) { return slot == kKickSlot ? slot : kNumTrackSlots - slot; }

/// With more than two tracks on the screen, effects take a cheaper form.
constexpr bool IsCrowded(int numTracks) { return numTracks > 2; }

/// Which player a track shows, and how. Its track owns it.
class TrackConfig {
 public:
  TrackConfig(int player, Symbol type) : mPlayer(player), mType(type) {}

  /// The player's user number.
  int Player() const { return mPlayer; }
  /// "drum", "bass", "guitar" or "vocals".
  Symbol Type() const { return mType; }
  bool IsDrumTrack() const { return mType.View() == "drum"; }

  /// The chart track that the gems come from.
  int TrackNum() const { return mTrackNum; }
  void SetTrackNum(int trackNum) { mTrackNum = trackNum; }

  bool IsLefty() const { return mLefty; }
  bool UseLeftyGems() const { return mLefty; }
  void SetLefty(bool lefty) { mLefty = lefty; }

  /// How many tracks the panel shows, of all instruments.
  int NumTracks() const { return mNumTracks; }
  void SetNumTracks(int numTracks) { mNumTracks = numTracks; }

  /// The name of a lane's colour, such as "green".
  String GetSlotColor(int slot) const;

 private:
  int mPlayer = 0;
  Symbol mType;
  int mTrackNum = 0;
  bool mLefty = false;
  int mNumTracks = 0;
};
