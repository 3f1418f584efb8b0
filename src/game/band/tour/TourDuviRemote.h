#pragma once

#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"

/// The mirror of a band that another machine of the session owns. The tour owns it while the
/// players here are out with that band.
class TourDuviRemote : public TourDuvi {
 public:
  /// Starts from what is known of the band, which may be nothing.
  explicit TourDuviRemote(const RemoteDuviData* known);

  bool HasWritePermission() const override { return false; }
  void OnSynchronized(uint32_t mask) override;

  std::vector<DuviMember> GetRoster() const override { return mCopy.GetRoster(); }
  /// Only its best few are known.
  int HighScore(Symbol song) const override;
  int TourScore(bool withDownloads) const override { return mCopy.TourScore(withDownloads); }
  std::vector<SongStatus> GetTopSongs(int count) const override { return mCopy.GetTopSongs(count); }

 private:
  void MarkChanged() override {}
  void TakeMirroredBand(const RemoteDuviData& band) override;

  RemoteDuviData mCopy;
};
