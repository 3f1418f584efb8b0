#pragma once

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"

class SongMgr;

/// A set of songs that a band can sign up for, with the rules that it is played under. One that the
/// online service runs is a battle. The tour's world or its challenge owns it.
class TourEvent : public virtual Vtn::Object {
 public:
  static constexpr int kNoBattle = -1;

  struct Rules {
    bool noOverdrive = false;
    bool noCrowdMeter = false;
    bool noBackFromBrink = false;
    WinMetric winMetric = kWinMetricScore;
    Difficulty minDifficulty{};
    Symbol requiredPart;  ///< For whoever holds a guitar; empty when the choice is theirs.
  };

  DataNode Handle(DataArray* msg, bool warn) override;

  Symbol EventName() const { return mEventName; }
  void SetEventName(Symbol name) { mEventName = name; }
  const String& DisplayName() const { return mDisplayName; }
  void SetDisplayName(std::string_view name) { mDisplayName = name; }
  /// Where it is played this time.
  virtual Symbol Venue() const = 0;

  const std::vector<Symbol>& Songs() const { return mSongs; }
  void AddSong(Symbol song) { mSongs.push_back(song); }
  /// Whether it has songs, and this machine has them all.
  bool HasSongs() const;
  /// An event that some other machine of the session cannot play is disabled.
  bool IsEnabled() const { return mEnabled; }
  void SetEnabled(bool enabled) { mEnabled = enabled; }

  const Rules& GetRules() const { return mRules; }
  Rules& EditRules() { return mRules; }
  void SetMinDifficulty(Difficulty difficulty) { mRules.minDifficulty = difficulty; }
  void SetRequiredPart(Symbol part) { mRules.requiredPart = part; }

  bool IsBattle() const { return mBattleId != kNoBattle; }
  int BattleId() const { return mBattleId; }
  void SetBattleId(int id) { mBattleId = id; }
  /// How long a battle had to run and to wait, as of the date with that DateTime code.
  void SetTime(uint32_t secondsLeft, int secondsUntilStart, uint32_t nowCode);
  uint32_t SecondsLeft() const { return mSecondsLeft; }
  int SecondsUntilStart() const { return mSecondsUntilStart; }

 protected:
  TourEvent(const SongMgr& songs, Symbol name) : mCatalogue(songs), mEventName(name) {}

 private:
  const SongMgr& mCatalogue;
  Symbol mEventName;
  String mDisplayName;
  std::vector<Symbol> mSongs;
  Rules mRules;
  bool mEnabled = true;

  int mBattleId = kNoBattle;
  uint32_t mSecondsLeft = 0;
  int mSecondsUntilStart = 0;
  uint32_t mTimeCode = 0;
};

/// An event at one venue of a town.
class TourWorldEvent : public TourEvent {
 public:
  /// `data` is its script type, or null.
  TourWorldEvent(const SongMgr& songs, Symbol town, Symbol venue, DataArray* data);

  Symbol Venue() const override { return mVenue; }

 private:
  Symbol mTown;
  Symbol mVenue;
};

/// An event that is chosen from a list, by its cover.
class TourChallengeEvent : public TourEvent {
 public:
  TourChallengeEvent(const SongMgr& songs, Symbol name) : TourEvent(songs, name) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  const String& CoverArt() const { return mCoverArt; }
  void SetCoverArt(std::string_view name) { mCoverArt = name; }
  void SetVenueVariants(std::vector<Symbol> venues) { mVenueVariants = std::move(venues); }
  /// One of them at random; any venue when it has none.
  Symbol VenueVariant() const;
  Symbol Venue() const override { return VenueVariant(); }
  void SetDiffTier(int tier) { mDiffTier = tier; }
  void SetShowListName(bool show) { mShowListName = show; }

 private:
  String mCoverArt;
  std::vector<Symbol> mVenueVariants;
  int mDiffTier = 0;
  bool mShowListName = false;
};
