#pragma once

#include "game/meta/bands/DuviData.h"
#include "game/meta/profile/TourSavable.h"

class Profile;

/// A band that can play: it keeps its own results.
// TODO(save): make it the current MetaPerformer while it is the tour's band, with stand-ins.
class TourDuvi : public DuviData {
 public:
  int TourScore(bool withDownloads) const override { return mResults.GetTotalScore(withDownloads); }
  std::vector<SongStatus> GetTopSongs(int count) const override {
    return mResults.GetTopScores(count);
  }
  int HighScore(Symbol song) const { return mResults.GetScore(song); }

 protected:
  DuviSongStatusMgr mResults;
};

/// A profile's own band.
class TourDuviLocal : public TourDuvi, public TourSavable {
 public:
  /// Founds a band, today.
  explicit TourDuviLocal(std::string_view name);
  explicit TourDuviLocal(BinStream& in) { TourDuviLocal::Load(in); }

  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  bool HasWritePermission() const override { return true; }

  Profile* GetOwner() const { return mOwner; }
  void SetOwner(Profile* owner) { mOwner = owner; }
  void AddMember(const DuviMember& member);

 private:
  void MarkChanged() override;

  Profile* mOwner = nullptr;
};
