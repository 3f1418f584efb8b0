#include "game/menus/songselect/SongOfferProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/menus/shell/MetaUtl.h"
#include "game/menus/songselect/SongPreview.h"
#include "game/net/session/NetSession.h"

SongOfferProvider* TheSongOfferProvider = nullptr;

namespace {

constexpr char kWholeBand[] = "duvi";
constexpr char kRandomSong[] = "random_song";
constexpr int kHeadToHead = 1;  ///< Of the mode's "player_arrangement".

bool IsSelectingFor(Symbol mode) { return TheGameMode->Property("song_select_mode") == mode; }
bool IsTour() { return IsSelectingFor("song_select_tour"); }
bool IsPractice() { return IsSelectingFor("song_select_practice"); }

MissingPartType ModeMissingPartType() {
  return MissingPartType{TheGameMode->Property("missing_part_type").Int()};
}

int ScoreOf(const User* user, Symbol song, TrackType part) {
  const Profile* profile = TheProfileMgr->GetProfile(user);
  return profile ? profile->GetSongHighScore(song, part) : 0;
}

/// A guitar plays the bass too, once its player has chosen that.
TrackType PartOf(const DuviUser& user) {
  const TrackType part = user.GetTrackType();
  return part == kTrackNone ? ControllerTypeToTrackType(user.GetControllerType()) : part;
}

/// The tour band's, or a band's on this machine, or that of a player alone.
int BestScore(Symbol song) {
  if (TheGameMode->FindProperty("is_tour").value_or(0).Bool()) {
    const TourDuvi* band = TourBand();
    return band ? band->HighScore(song) : 0;
  }
  if (TheNetSession->NumPlayers() > 1) {
    int best = 0;
    for (const User* user : TheNetSession->GetLocalPlayers()) {
      best = std::max(best, ScoreOf(user, song, kTrackNone));
    }
    return best;
  }
  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  return leader ? ScoreOf(leader, song, PartOf(*leader)) : 0;
}

}  // namespace

void SongOfferProvider::Init() {
  TheSongOfferProvider = new SongOfferProvider(SystemConfig("song_select", "sorts"));
  TheSongOfferProvider->SetName("song_offer_provider", ObjectDir::sMainDir);
}

void SongOfferProvider::Terminate() { delete std::exchange(TheSongOfferProvider, nullptr); }

SongOfferProvider::SongOfferProvider(const DataArray* sorts) : OfferProvider(sorts) {}

SongOfferProvider::~SongOfferProvider() { TheContentMgr->UnregisterCallback(this); }

DataNode SongOfferProvider::Handle(DataArray* msg, bool warn) {
  using Self = SongOfferProvider;
  static const MessageTable<Self> kMessages{
      {"data_symbol", &Self::DataSymbol},
      {"data_index", [](Self& self, Symbol token) { return self.DataIndex(token); }},
      {"num_data", &Self::NumData},
      {"is_active", &Self::IsActive},
      {"is_disabled", &Self::IsDisabled},
      {"is_song", [](Self& self,
                     DataNode row) { return row.Type() == kDataInt && self.Row(row.Int()).offer; }},
      {"is_header", [](Self& self, int row) { return self.Row(row).IsHeading(); }},
      {"is_subheader", [](Self& self, int row) { return self.Row(row).type == kSubHeader; }},
      {"is_function", [](Self& self, int row) { return self.Row(row).type == kFunction; }},
      {"get_song_offer", [](Self& self, int row) { return self.Row(row).offer; }},
      {"get_header_song_count", [](Self& self, int row) { return self.Row(row).songCount; }},
      {"get_header_disc_song_count",
       [](Self& self, int row) { return self.Row(row).discSongCount; }},
      {"get_header_download_song_count",
       [](Self& self, int row) { return self.Row(row).downloadSongCount; }},
      {"fits_set", &Self::FitsSet},
      {"are_headers_selectable", &Self::HeadersSelectable},
      {"sort_difficulty_part", &Self::FindRelevantPart},
      {"reset_sort", &Self::ResetSort},
      {"unload", [](Self& self) { self.mRows.clear(); }},

      {"get_next_header", &Self::GetNextHeader},
      {"get_previous_header", &Self::GetPreviousHeader},
      {"shortcut_to_selectable_pos", &Self::ShortcutToSelectablePos},
      {"get_current_shortcut", &Self::GetCurrentShortcut},

      {"play_preview", &Self::PlayPreview},
      {"init_highlight", &Self::InitHighlight},
      {"set_highlighted_ix", [](Self& self, int row) { self.Highlight() = self.Row(row); }},
      {"get_highlighted_ix",
       [](Self& self) {
         self.mHighlight = self.Highlight();
         return self.FindRow(self.mHighlight);
       }},
      {"get_remote_highlight", [](Self& self) { return self.mHighlight.ToDataArray(); }},
      {"set_remote_highlight", &Self::SetRemoteHighlight},

      {"get_selected_song", &Self::GetSelectedSong},
      {"select_header", &Self::OnSelectHeader},
      {"get_setlist_mode", &Self::IsSetlistMode},
      {"set_setlist_mode", &Self::SetSetlistMode},
  };
  return kMessages.Dispatch<OfferProvider>(*this, msg, warn);
}

bool SongOfferProvider::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<SongOfferProvider> kProperties{
      {"is_leaderboards", &SongOfferProvider::mIsLeaderboards},
      {"setlist_provider", &SongOfferProvider::mSetlistProvider},
      {"group_provider", &SongOfferProvider::mGroupProvider},
      {"sort_provider", &SongOfferProvider::mSortProvider},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

// Building the rows

bool SongOfferProvider::HeadersSelectable() const {
  return !mSetlistMode && !mIsLeaderboards && !IsTour() && !IsPractice() &&
         TheGameMode->Property("player_arrangement").Int() != kHeadToHead;
}

Symbol SongOfferProvider::FindRelevantPart() const {
  if (mIsLeaderboards) {
    const bool isOfOnePart = TheLeaderboards->GetType() == LeaderboardsMgr::kPlayerScore;
    return isOfOnePart ? TheLeaderboards->GetTrackTypeSym() : kWholeBand;
  }
  if (TheDuviUserMgr->GetNumParticipants() == 0) return kWholeBand;
  const ModeRules& rules = TheGameMode->Rules();
  if (rules.isJukebox || (rules.isDuviArrangement && !rules.isSolo)) return kWholeBand;
  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  if (!leader || leader->GetControllerType() == kControllerNone) return kWholeBand;
  return leader->GetControllerSym();
}

void SongOfferProvider::InitData(RndDir* dir) {
  const auto findMat = [dir](auto name) { return dir ? dir->Find<RndMat>(name, false) : nullptr; };
  mGroupMat = findMat("group.mat");
  mAlbumMat = findMat("album.mat");
  mSongMat = findMat("song.mat");
  mDownloadMat = findMat("download.mat");

  std::vector<Symbol> parts{FindRelevantPart()};
  if (parts[0] == "guitar" && !mIsLeaderboards) parts.emplace_back("bass");
  std::vector<Symbol> songs;
  TheSongMgr->GetRankedSongs(songs, !mIsLeaderboards, parts[0] == kWholeBand ? nullptr : &parts);

  mRows.clear();
  mOffers.clear();
  for (Symbol song : songs) mOffers.push_back(std::make_unique<SongOffer>(TheSongMgr->Data(song)));
  ApplySort();
}

void SongOfferProvider::ApplySort() {
  StoreSort& sort = CurrentSort();
  sort.Init();
  std::ranges::stable_sort(mOffers, [this](auto& a, auto& b) { return SortCmp(*a, *b); });

  mRows.clear();
  AddFunctionRows();
  RowKey header;
  Offers group;
  for (const auto& offer : mOffers) {
    const RowKey own{.type = kHeader,
                     .token = sort.RunForSymbol("browser_group", *offer),
                     .cover = sort.Run("browser_cover", *offer).Bool()};
    if (own != header) AddGroup(std::exchange(header, own), std::exchange(group, {}));
    group.push_back(offer.get());
  }
  AddGroup(header, group);
}

void SongOfferProvider::AddFunctionRows() {
  const auto add = [this](Symbol token) { mRows.push_back({{kFunction, token}}); };
  if (mIsLeaderboards) return add("career");
  add(kRandomSong);
  if (HeadersSelectable()) add("make_a_setlist");
  if (mSetlistMode && !IsTour() && MetaPerformer::Current()->NextAnyIndex() != 0) {
    add("play_setlist");
  }
}

void SongOfferProvider::AddGroup(const RowKey& header, const Offers& songs) {
  if (songs.empty()) return;
  Element& row = mRows.emplace_back(Element{header});
  row.songCount = static_cast<int>(songs.size());
  row.downloadSongCount = static_cast<int>(std::ranges::count_if(songs, &SongOffer::IsDownload));
  row.discSongCount = row.songCount - row.downloadSongCount;
  if (CurrentSort().HasScript("browser_subgroup")) return AddAlbums(songs);
  for (SongOffer* song : songs) AddSongRow(song);
}

// The songs that stand alone come first, and then the albums by name.
void SongOfferProvider::AddAlbums(const Offers& songs) {
  struct Album {
    Symbol name;
    Offers songs;
  };
  std::vector<Album> albums;
  for (SongOffer* song : songs) {
    const Symbol name = CurrentSort().RunForSymbol("browser_subgroup", *song);
    const auto album = name.Null() ? albums.end() : std::ranges::find(albums, name, &Album::name);
    if (album == albums.end()) {
      albums.push_back({song->AlbumName(), {song}});
    } else {
      album->songs.push_back(song);
    }
  }
  for (const Album& album : albums) {
    if (album.songs.size() == 1) AddSongRow(album.songs.front());
  }
  std::erase_if(albums, [](const Album& album) { return album.songs.size() == 1; });
  std::ranges::stable_sort(albums, [](const Album& a, const Album& b) {
    return AlphaKeyStrCmp(a.name.View(), b.name.View(), true) < 0;
  });
  for (auto& [name, tracks] : albums) {
    std::ranges::stable_sort(tracks, {}, &SongOffer::AlbumTrackNum);
    mRows.push_back({{kSubHeader, name, tracks.front()->Artist()}});
    mRows.back().songCount = static_cast<int>(tracks.size());
    for (SongOffer* song : tracks) AddSongRow(song);
  }
}

void SongOfferProvider::AddSongRow(SongOffer* offer) {
  mRows.push_back({{kSong, offer->ShortName()}, offer});
}

// What a row is

const SongOfferProvider::Element& SongOfferProvider::Row(int row) const {
  static const Element kEmpty;
  return row >= 0 && row < NumData() ? mRows[row] : kEmpty;
}

std::span<const SongOfferProvider::Element> SongOfferProvider::RowsOf(int row) const {
  const Element& first = Row(row);
  if (!first.IsHeading()) return {&first, 1};
  int end = row + 1;
  while (Row(end).type == kSong || (Row(end).type == kSubHeader && first.type == kHeader)) ++end;
  return std::span(mRows).subspan(row + 1, end - row - 1);
}

int SongOfferProvider::FindRow(const RowKey& key) const {
  const auto found = std::ranges::find_if(mRows, [&](const RowKey& row) { return row == key; });
  return found == mRows.end() ? -1 : static_cast<int>(found - mRows.begin());
}

int SongOfferProvider::FindHeader(Symbol token) const {
  const auto found = std::ranges::find_if(
      mRows, [&](const RowKey& row) { return row.type == kHeader && row.token == token; });
  return found == mRows.end() ? -1 : static_cast<int>(found - mRows.begin());
}

int SongOfferProvider::DataIndex(Symbol token) const {
  const int song = FindRow({.type = kSong, .token = token});
  return song >= 0 ? song : ListProvider::DataIndex(token);
}

bool SongOfferProvider::IsTaken(const SongOffer& offer) const {
  return MetaPerformer::Current()->SongInSet(offer.ShortName()) && !IsPractice();
}

bool SongOfferProvider::IsActive(int row) const {
  if (Row(row).type == kFunction) return true;
  if (Row(row).IsHeading() && !HeadersSelectable()) return false;
  return std::ranges::any_of(RowsOf(row), [this](const Element& song) {
    return song.offer && (mIsLeaderboards || !IsTaken(*song.offer));
  });
}

bool SongOfferProvider::IsDisabled(int row) const {
  if (!Row(row).IsHeading() && (!Row(row).offer || mIsLeaderboards)) return false;
  return std::ranges::none_of(RowsOf(row), [this](const Element& song) {
    const SongOffer* offer = song.offer;
    return offer && offer->IsShared() && !offer->HasMissingParts() && !IsTaken(*offer);
  });
}

// How a row looks

Symbol SongOfferProvider::State(int, int row, Symbol componentState) const {
  return IsDisabled(row) ? Symbol("disabled") : componentState;
}

String SongOfferProvider::Text(int, int index, Symbol slot) const {
  const Element& row = Row(index);
  if (row.IsHeading() && slot == "song_count") return SongCountText(row);
  switch (row.type) {
    case kHeader:
      if (row.cover && slot == "famousby") return Localize("store_famous_by");
      return slot == (row.cover ? "famousby_group" : "group") ? Localize(row.token) : "";
    case kSubHeader:
      return slot == "album" ? Localize(row.token) : "";
    case kFunction:
      return slot == "song" ? Localize(row.token) : "";
    case kSong:
      if (slot == "song") return TheSongMgr->SongName(row.token);
      if (slot == "score") return ScoreText(row.token);
      if (slot != row.offer->GetIcon()) return {};
      return slot == "qk1_icon" ? "D" : slot == "qk2_icon" ? "d" : "";
    default:
      return {};
  }
}

String SongOfferProvider::SongCountText(const Element& heading) const {
  const int count = heading.songCount;
  if (HeadersSelectable() && mHighlight == heading && count <= kMaxSetSize)
    return Localize("song_select_play_all");
  return MakeString(Localize(count == 1 ? "song_select_song" : "song_select_songs"), count);
}

String SongOfferProvider::ScoreText(Symbol song) const {
  if (mSetlistMode || IsPractice() || IsSelectingFor("song_select_jukebox")) return {};
  const int score = BestScore(song);
  return score == 0 ? String() : LocalizeSeparatedInt(score);
}

RndMat* SongOfferProvider::Mat(int, int index, Symbol slot) const {
  const Element& row = Row(index);
  if (slot == "group_bg" && row.type == kHeader) return mGroupMat;
  if (slot == "album_bg" && row.type == kSubHeader) return mAlbumMat;
  if (slot == "song_bg" && (row.type == kSong || row.type == kFunction)) return mSongMat;
  if (slot == "download" && row.offer && row.offer->GetIcon() == slot) return mDownloadMat;
  return nullptr;
}

// The highlight

DataArrayPtr SongOfferProvider::RowKey::ToDataArray() const {
  return DataArray::Of({token, header, type, cover});
}

SongOfferProvider::RowKey SongOfferProvider::RowKey::FromDataArray(const DataArray* array) {
  constexpr DataType kShape[] = {kDataSymbol, kDataSymbol, kDataInt, kDataInt};
  if (!array || !std::ranges::equal(array->Nodes(), kShape, {}, &DataNode::Type)) return {};
  return {ElementType{array->Int(2)}, array->Sym(0), array->Sym(1), array->Bool(3)};
}

SongOfferProvider::RowKey& SongOfferProvider::Highlight() {
  return mIsLeaderboards ? TheLeaderboards->Highlight() : mHighlight;
}

int SongOfferProvider::InitHighlight() {
  const int row = PosToSelectablePos(FindRow(Highlight()));
  Highlight() = Row(row);
  return row;
}

bool SongOfferProvider::SetRemoteHighlight(const DataNode& key) {
  mHighlight = RowKey::FromDataArray(key.LiteralArray());
  return FindRow(mHighlight) >= 0;
}

void SongOfferProvider::PlayPreview(int row) {
  const bool isSong = Row(row).offer != nullptr;
  if (TheSongPreview) TheSongPreview->Start(isSong ? Row(row).token : Symbol());
  if (isSong) TheContentMgr->RegisterCallback(this);
}

void SongOfferProvider::ContentMounted(const char* pack, const char*) {
  if (TheContentMgr->RefreshInProgress()) return;
  if (const int row = FindRow(mHighlight); Row(row).type == kSubHeader) mHighlight = Row(row + 1);
  const Symbol song = mHighlight.token;
  if (mHighlight.type != kSong || TheSongMgr->IsOnDisc(song)) return;
  if (TheSongMgr->ContentName(song) == pack)
    TheUI->Handle(Message("song_data_mounted", song), false);
}

// Building a set

void SongOfferProvider::SetSetlistMode(bool on) {
  mSetlistMode = on;
  if (!on || IsTour()) return;
  MetaPerformer& performer = *MetaPerformer::Current();
  std::vector<Symbol> valid;
  TheSongMgr->GetValidSongs(performer, *TheDuviUserMgr, ModeMissingPartType(), true, valid);
  const int first = performer.NextAnyIndex() < 0 ? performer.NumSongs() : performer.NextAnyIndex();
  const int end = std::min(first + static_cast<int>(valid.size()), kMaxSetSize);
  for (int slot = first; slot < end; ++slot) performer.SelectSong(slot, MetaPerformer::kOpenSlot);
}

int SongOfferProvider::OnSelectHeader(int row) {
  if (!FitsSet(row)) return -1;
  MetaPerformer& performer = *MetaPerformer::Current();
  performer.ResetSongs();
  for (const Element& song : RowsOf(row)) {
    const SongOffer* offer = song.offer;
    if (offer && offer->IsShared() && offer->IsVersionOk() && !offer->HasMissingPartsNow()) {
      performer.SelectSong(performer.NumSongs(), song.token);
    }
  }
  return performer.NumSongs();
}

Symbol SongOfferProvider::GetSelectedSong(int row) const {
  if (Row(row).token != kRandomSong) return Row(row).token;
  return TheSongMgr->GetRandomSong(*MetaPerformer::Current(), *TheDuviUserMgr,
                                   ModeMissingPartType(), true);
}
