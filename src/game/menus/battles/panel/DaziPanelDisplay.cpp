// How a battle fills the panel's scene. An object that the scene lacks is skipped.

#include <algorithm>

#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/DuviData.h"
#include "game/menus/battles/panel/DaziPanel.h"
#include "game/menus/battles/rules/DaziTexts.h"

namespace {

constexpr const char* kTabNames[] = {"summary", "setlist", "friends", "overall"};
/// An expert's sixth is on top of these.
constexpr int kStarsPerSong = 5;

DaziSetListItem LookUp(const DaziBattleSongInfo& info) {
  const Symbol song(info.ShortName());
  const SongMgr& songs = *TheSongMgr;
  const bool available =
      songs.IsOnDisc(song) || (songs.IsDownload(song) && songs.IsSongShared(song));
  DaziSetListItem item{available ? songs.SongName(song) : info.FullName(), song,
                       available ? songs.SongArtist(song) : info.Artist(), available};
  if (info.IsCoverSong()) item.artist.insert(0, Localize("zeb_made_famous"));
  return item;
}

String SummarizeSet(const std::vector<DaziSetListItem>& songs) {
  const size_t count = songs.size();
  if (count == 0) return Localize("dazi_mini_setlist_0");
  if (count == 1) return MakeString(Localize("dazi_mini_setlist_1"), songs[0].title);
  if (count <= 3) {
    const char* text = Localize(count == 2 ? "dazi_mini_setlist_2" : "dazi_mini_setlist_3");
    return MakeString(text, songs[0].title, songs[1].title);
  }
  return MakeString(Localize("dazi_mini_setlist_long"), count, songs[0].title, songs[1].title,
                    count - 2);
}

}  // namespace

void DaziPanel::Show(std::string_view object, bool showing) {
  if (auto* found = FindInScene<RndDrawable>(object, false)) found->SetShowing(showing);
}

void DaziPanel::SetText(std::string_view label, std::string_view text) {
  if (auto* found = FindInScene<UILabel>(label, false)) found->SetLocalized(text);
}

UIList* DaziPanel::FindList(std::string_view name) const {
  return FindInScene<UIList>(name, false);
}

void DaziPanel::ShowLoading() {
  mShowsTime = false;
  for (const char* tab : kTabNames) Show(MakeString("%s.grp", tab), false);
  Show("head.grp", false);
  Show("net_failed.lbl", false);
  Show("loading.grp", true);
  if (auto* wallpaper = FindInScene<RndAnimatable>("dazi_wallpaper.tnm", false)) {
    wallpaper->SetFrame(0, 1);
    wallpaper->Animate(0, false, 0);
  }
}

void DaziPanel::ProcessSetList() {
  mSetList.clear();
  for (const DaziBattleSongInfo& song : mDetails.SetList()) mSetList.push_back(LookUp(song));
}

void DaziPanel::UpdateDetails() {
  SetText("title.lbl", mDetails.Title());
  SetText("battle_desc.lbl", mDetails.Description());
  mExpired = false;
  mClosingMs = mDetailsMs + int64_t{mDetails.TimeLeftInSeconds()} * 1000;
  UpdateTimeLeft();
  UpdateRules();
  UpdateSetList();
  UpdateRankings();
  UpdateBestResult();
  UpdateStanding();
  UpdateCover();

  mShowsTime = true;
  UpdateFocus();
  Show("head.grp", true);
  Show("loading.grp", false);
}

void DaziPanel::UpdateTimeLeft() {
  auto* label = FindInScene<UILabel>("mini_timeout.lbl", false);
  if (mExpired || !label) return;
  const int64_t left = int64_t{mDetails.TimeLeftInSeconds()} - SecondsSinceDetails();
  if (left >= 1) {
    const int seconds = static_cast<int>(std::min<int64_t>(left, INT32_MAX));
    return label->SetLocalized(MakeString(Localize("dazi_timeout"), SecondsToTimeString(seconds)));
  }
  label->SetLocalized(Localize("dazi_expired"));
  mExpired = true;
  TellScript(Message("update_helpbar"));
}

void DaziPanel::UpdateRules() {
  mRules = DaziRules::Of(mDetails);
  mRulesProvider = std::make_unique<DaziRulesListProvider>(mRules, mBand);
  if (UIList* list = FindList("rules_list.lst")) list->SetProvider(mRulesProvider.get());
  Show("rules.grp", !mRules.IsEmpty());
}

void DaziPanel::UpdateSetList() {
  SetText("mini_setlist.lbl", SummarizeSet(mSetList));
  mSetListProvider = std::make_unique<DaziSetListProvider>(mSetList);
  if (UIList* list = FindList("setlist.lst")) list->SetProvider(mSetListProvider.get());
}

void DaziPanel::UpdateRankings() {
  const auto fill = [this](std::unique_ptr<DaziScoresProvider>& ranking, UIList& list, int numRows,
                           const DaziBattleResultsList& results, int start) {
    if (!ranking) ranking = std::make_unique<DaziScoresProvider>();
    ranking->SetMetric(mDetails.GetWinMetric());
    ranking->SetTotalRanked(numRows);
    ranking->AddCachedData(results.GetRowList(), start);
    list.SetProvider(ranking.get());
  };

  UIList* friends = FindList("friends.lst");
  const int numFriends = friends ? static_cast<int>(mFriendsResults.GetRowList().size()) : 0;
  if (friends) fill(mFriendsProvider, *friends, numFriends, mFriendsResults, 0);
  Show("has_friends.grp", numFriends > 0);
  Show("no_friends.grp", numFriends == 0);

  if (UIList* overall = FindList("overall.lst")) {
    fill(mOverallProvider, *overall, mBandInfo.TotalRanked(), mOverallResults,
         DaziScoresProvider::kByRank);
    mOverallProvider->SetQueryCallback([this](int first) { OnRequestOverallPages(first, 1); });
    overall->SetSelected(BandRow());
  }
}

void DaziPanel::UpdateBestResult() {
  const std::vector<DaziBattleResultsRow>& rows = mBandResults.GetRowList();
  int own = 0;
  for (const DaziBattleResultsRow& row : rows) {
    if (row.band == mBandID) own = row.score;
  }

  const WinMetric metric = mDetails.GetWinMetric();
  const bool inStars = metric == kWinMetricStars;
  const char* token = inStars                      ? "dazi_best_score_mult"
                      : metric == kWinMetricStreak ? "dazi_best_score_streak"
                                                   : "dazi_best_score_score";
  SetText(inStars ? "best_star_score.lbl" : "best_score.lbl",
          MakeString(Localize(token), FormatScore(own, metric)));
  Show("best_score.lbl", own > 0 && !inStars);
  Show("best_star_score.lbl", own > 0 && inStars);
  Show("dazi_star_score.grp", own > 0 && inStars);

  const auto best = std::ranges::max_element(rows, {}, &DaziBattleResultsRow::score);
  const int stars = rows.empty() ? 0 : best->stars;
  const int allStars = kStarsPerSong * static_cast<int>(mSetList.size());
  SetText("best_stars.lbl",
          MakeString(Localize("dazi_best_stars"), std::min(stars, allStars), allStars));
}

void DaziPanel::UpdateStanding() {
  SetText("mini_rank.lbl",
          DaziMiniRankings(mBandInfo.CarrotInfo()).Description(mDetails.GetWinMetric()));
  const int rank = mBandInfo.OverallRank();
  const int total = mBandInfo.TotalRanked();
  SetText("mini_rank_overall.lbl",
          rank > 0 && total > 0
              ? MakeString(Localize("dazi_mini_world_overall"), LocalizeOrdinal(rank), total)
              : "");
}

void DaziPanel::UpdateCover() {
  ShowCover("default_album_art.tex");
  const String path = CoverArtPath(mDetails.ArtFilename());
  mCoverLoader = path.empty()
                     ? nullptr
                     : TheLoadMgr->AddLoader<FileLoader>(FilePath(FileRoot(), path), kLoadFront);
}

void DaziPanel::ShowCover(std::string_view texture) {
  auto* cover = FindInScene<RndTex>(texture, false);
  auto* mat = FindInScene<RndMat>("album_art.mat", false);
  if (cover && mat) mat->SetDiffuseTex(cover);
}

void DaziPanel::ShowTab(Symbol tab) {
  mBookmark.pending = true;
  const auto* name = std::ranges::find(kTabNames, tab.View());
  if (name == std::end(kTabNames)) return;
  mBookmark.tab = static_cast<int>(name - kTabNames);
  mBookmark.focus = MakeString("%s.btn", tab);
}

void DaziPanel::UpdateFocus() {
  if (FocusComponent() && !mBookmark.pending) return;
  Bookmark& mark = mBookmark;
  if (auto* focus =
          FindInScene<UIComponent>(mark.focus.empty() ? "summary.btn" : mark.focus, false)) {
    SetFocusComponent(focus);
  }
  RefreshTab(mark.tab);
  if (mark.tab == kFriendsTab || mark.tab == kOverallTab) {
    UIList* list = FindList(MakeString("%s.lst", kTabNames[mark.tab]));
    if (list) list->SetSelected(mark.selected, mark.firstShowing);
  }
  mark.pending = false;
  mark.firstShowing = mark.selected = 0;
}

void DaziPanel::UpdateOverall() {
  if (!mOverallResults.IsUpdated()) return;
  if (!mOverallProvider) mOverallProvider = std::make_unique<DaziScoresProvider>();
  mOverallProvider->AddCachedData(mOverallResults.GetRowList(), DaziScoresProvider::kByRank);
  const UIList* list = FindList("overall.lst");
  mOverallRefreshDeferred = !list || list->IsScrolling();
  if (!mOverallRefreshDeferred) RefreshOverallList();
}

void DaziPanel::RefreshOverallList() {
  mOverallRefreshDeferred = false;
  UIList* list = FindList("overall.lst");
  if (!list) return;
  const int selected = list->Selected();
  const int firstShowing = list->FirstShowing();
  list->SetProvider(mOverallProvider.get());
  list->SetSelected(selected, firstShowing);
}

void DaziPanel::SelectResult(const DaziScoresProvider* ranking, std::string_view list, int row) {
  const VtGuid band = ranking ? ranking->DuviGuid(row) : VtGuid();
  if (band.IsNull()) return;
  const UIList* rows = FindList(list);
  mBookmark.firstShowing = rows ? rows->FirstShowing() : 0;
  mBookmark.selected = rows ? rows->Selected() : 0;
  RequestDuviProfile(band);
}
