#include "game/menus/bandprofile/HistoryProviders.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Locale.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/DuviData.h"
#include "game/menus/panels/TexLoadPanel.h"

DataNode TopSongsProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TopSongsProvider> kMessages{
      {"init_from_duvi", &TopSongsProvider::InitFromDuvi},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void TopSongsProvider::InitFromDuvi(const DuviData* band) {
  mSongs = band ? band->GetTopSongs(DuviData::kNumTopSongs) : std::vector<SongStatus>();
}

String TopSongsProvider::Text(int, int data, Symbol slot) const {
  if (mSongs.empty()) return slot == "name" ? Localize("tour_profile_no_songs_played") : "";
  const SongStatus& best = mSongs[data];
  if (slot == "score") return LocalizeSeparatedInt(best.score);
  if (slot != "name") return {};
  if (TheSongMgr->HasSong(best.song)) return TheSongMgr->SongName(best.song);
  return best.name.empty() ? Localize("unknown_song") : best.name;
}

DataNode BattleHistoryProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<BattleHistoryProvider> kMessages{
      {"get_battle_id", &BattleHistoryProvider::GetBattleID},
      {"get_battle_id_pos", &BattleHistoryProvider::GetBattleIDPos},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void BattleHistoryProvider::InitData(RndDir* dir) {
  mArtMat = dir ? dir->Find<RndMat>("album_art.mat", false) : nullptr;
  mTrimMat = dir ? dir->Find<RndMat>("album_trim.mat", false) : nullptr;
  if (!mTrimMat) mTrimMat = mArtMat;
}

int BattleHistoryProvider::NumData() const {
  return mBattles.IsUpdated() ? std::max(1, static_cast<int>(mBattles.GetRowList().size())) : 0;
}

const DaziBattlesParticipatedInRow* BattleHistoryProvider::BattleAt(int row) const {
  const auto& rows = mBattles.GetRowList();
  return row >= 0 && row < std::ssize(rows) ? &rows[row] : nullptr;
}

String BattleHistoryProvider::Text(int, int data, Symbol slot) const {
  if (!mBattles.IsUpdated()) return {};
  const DaziBattlesParticipatedInRow* battle = BattleAt(data);
  if (slot == "name") return battle ? battle->name : Localize("duvi_profile_no_battles");
  if (slot != "score" || !battle) return {};
  if (battle->rank <= 0) return Localize("dazi_hist_unranked");
  return MakeString(Localize("dazi_hist_rank"), LocalizeOrdinal(battle->rank), battle->numRanked);
}

RndMat* BattleHistoryProvider::Mat(int, int data, Symbol slot) const {
  if (slot == "album_trim") return mTrimMat;
  if (slot != "icon") return nullptr;
  const DaziBattlesParticipatedInRow* battle = BattleAt(data);
  const DynamicTex* cover = battle ? mPanel.FindTex(battle->coverArt) : nullptr;
  return cover ? cover->Mat() : mArtMat.Get();
}

int BattleHistoryProvider::GetBattleID(int row) const {
  const DaziBattlesParticipatedInRow* battle = BattleAt(row);
  return battle ? battle->battleID : 0;
}

int BattleHistoryProvider::GetBattleIDPos(int id) const {
  for (int row = 0; BattleAt(row); ++row) {
    if (BattleAt(row)->battleID == id) return row;
  }
  return 0;
}
