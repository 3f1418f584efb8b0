#pragma once

#include "game/band/profile/TourSavable.h"
#include "game/band/tour/DuviData.h"

/// A copy of a band that is owned elsewhere: one in which a profile's character plays, or one from
/// the online service. Whoever asked for it owns it.
class RemoteDuviData : public DuviData {
 public:
  using DuviData::Facts;

  bool HasWritePermission() const override { return false; }
  /// Names that have not been approved come censored.
  std::vector<DuviMember> GetRoster() const override;
  /// A copy takes a new name as approved.
  void UpdateCharName(const VtGuid& character, std::string_view name, bool) override {
    DuviData::UpdateCharName(character, name, false);
  }
  int TourScore(bool withDownloads) const override {
    return withDownloads ? mScoreWithDownloads : mScore;
  }
  std::vector<SongStatus> GetTopSongs(int count) const override;
  void UpdateOwnerName(std::string_view name);

  /// Becomes a copy of `band`.
  void Load(const DuviData* band);
  /// Becomes the band that the online service describes.
  void Assign(Facts facts, int score, int scoreWithDownloads, std::vector<SongStatus> topSongs);
  /// Makes the texts that the online service has yet to approve in the `original` unreadable.
  void CensorUnchecked(const TourSavable& original);
  /// Leaves all texts readable: for the eyes of whoever wrote them.
  void ShowUnchecked();
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  /// Whether it has changed since its profile was saved.
  bool IsDirty() const { return mDirty; }
  void SaveLoadComplete(ProfileSaveState state) { mDirty &= state != kSaveStateValid; }

 private:
  void MarkChanged() override { mDirty = true; }

  int mScore = 0;
  int mScoreWithDownloads = 0;
  std::vector<SongStatus> mTopSongs;
  bool mDirty = false;
};
