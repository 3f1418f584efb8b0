#include "game/band/tour/TourDuviRemote.h"

#include "game/band/profile/ProfileMgr.h"

TourDuviRemote::TourDuviRemote(const RemoteDuviData* known) {
  if (known) TourDuviRemote::TakeMirroredBand(*known);
}

void TourDuviRemote::TakeMirroredBand(const RemoteDuviData& band) {
  mCopy.Load(&band);
  mFacts = FactsOf(mCopy);
}

void TourDuviRemote::OnSynchronized(uint32_t mask) {
  TheProfileMgr->CacheDuviData(this);
  TourDuvi::OnSynchronized(mask);
}

int TourDuviRemote::HighScore(Symbol song) const {
  for (const SongStatus& best : GetTopSongs(-1)) {
    if (best.song == song) return best.score;
  }
  return 0;
}
