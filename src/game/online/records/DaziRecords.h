#pragma once

// The online service's single answers about a battle, as the game reads them. Whoever asks owns
// the object, and leaves it alone until the call has ended.

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/String.h"
#include "game/online/protocols/QKDaziRecords.h"

class BinStream;

/// Holds the record into which an answer is decoded.
template <class Record>
class DaziAnswer {
 public:
  Record* Answer() { return &mRecord; }

 protected:
  Record mRecord;
};

class DaziBattleSongInfo {
 public:
  DaziBattleSongInfo() = default;
  explicit DaziBattleSongInfo(const Dideze::QKDaziBattleSongInfo& song);

  const String& ShortName() const { return mShortName; }
  const String& FullName() const { return mFullName; }
  bool IsCoverSong() const;
  /// For a cover version, who made the song famous.
  String Artist() const;

  friend BinStream& operator<<(BinStream& out, const DaziBattleSongInfo& song);

 private:
  String mShortName;
  String mFullName;
  String mArtist;
};

class DaziBattleDetails : public DaziAnswer<Dideze::QKDaziBattleDetails> {
 public:
  const String& Title() const { return mRecord.title.Str(); }
  const String& Description() const { return mRecord.description.Str(); }
  const String& ArtFilename() const { return mRecord.artFilename.Str(); }
  int TimeLeftInSeconds() const { return static_cast<int>(mRecord.timeLeftInSeconds); }
  int SecondsUntilStart() const { return static_cast<int>(mRecord.secondsUntilStart); }
  WinMetric GetWinMetric() const;
  const String& EntryConditions() const { return mRecord.entryConditions.Str(); }
  const String& PerformanceModifiers() const { return mRecord.performanceModifiers.Str(); }
  /// In the order of play.
  std::vector<DaziBattleSongInfo> SetList() const;
  /// Forgets the songs, and only those.
  void Clear() { mRecord.setList.clear(); }

  friend BinStream& operator<<(BinStream& out, const DaziBattleDetails& details);
  friend BinStream& operator>>(BinStream& in, DaziBattleDetails& details);
};

/// Where a band stands in a battle.
class DaziBattleResultsByDuviInfo : public DaziAnswer<Dideze::QKDaziBattleResultsByDuviInfo> {
 public:
  /// Its next goal; see DaziMiniRankings.
  const String& CarrotInfo() const { return mRecord.carrotInfo.Str(); }
  /// From 1. It is 0 for a band below all that are ranked, and -1 for one that has not played.
  int OverallRank() const { return static_cast<int>(mRecord.overallRank); }
  int TotalRanked() const { return static_cast<int>(mRecord.totalRanked); }

  friend BinStream& operator<<(BinStream& out, const DaziBattleResultsByDuviInfo& info);
  friend BinStream& operator>>(BinStream& in, DaziBattleResultsByDuviInfo& info);
};

/// Whether a band may play a battle, and whom it has to beat.
class DaziPlayBattleResponse : public DaziAnswer<Dideze::QKDaziPlayBattleResponse> {
 public:
  bool CanPlay() const { return mRecord.canPlay; }
  const String& RivalDuviName() const { return mRecord.rivalName.Str(); }
  int RivalDuviScore() const { return static_cast<int>(mRecord.rivalScore); }
  int RivalDuviStars() const { return static_cast<int>(mRecord.rivalStars); }
  const String& RivalDuviLogoName() const { return mRecord.rivalLogo.Str(); }
  /// Forgets the rival's name and logo.
  void Clear() { mRecord.rivalName = mRecord.rivalLogo = ""; }

  friend BinStream& operator<<(BinStream& out, const DaziPlayBattleResponse& response);
  friend BinStream& operator>>(BinStream& in, DaziPlayBattleResponse& response);
};

/// What the service makes of a result that it was sent.
class DaziRecordBattleResponse : public DaziAnswer<Dideze::QKDaziRecordBattleResponse> {
 public:
  const String& PerformanceInfo() const { return mRecord.performanceInfo.Str(); }
  int ApproxOverallRank() const { return static_cast<int>(mRecord.approxOverallRank); }
  const String& CarrotInfo() const { return mRecord.carrotInfo.Str(); }
  const String& GetCookies() const { return mRecord.cookies.Str(); }
};
