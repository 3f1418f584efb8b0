#include "game/band/songs/SongMgr.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataLoader.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/songs/record/SongRecord.h"

SongMgr* TheSongMgr = nullptr;

void SongMgr::Init() {
  TheSongMgr = new SongMgr;
  TheSongMgr->SetName("song_mgr", ObjectDir::sMainDir);
  DataVariable("SONG_VERSION") = kSongVersion;
}

void SongMgr::Terminate() { delete std::exchange(TheSongMgr, nullptr); }

SongMgr::SongMgr() { TheContentMgr->RegisterCallback(this); }

SongMgr::~SongMgr() { TheContentMgr->UnregisterCallback(this); }

DataNode SongMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SongMgr> kMessages{
      {"song_name", &SongMgr::SongName},
      {"song_artist", &SongMgr::SongArtist},
      {"has_song", &SongMgr::HasSong},
      {"is_song_mounted", &SongMgr::IsSongMounted},
      {"by_line", &SongMgr::ByLine},
      {"is_master", &SongMgr::IsMaster},
      {"anim_tempo", &SongMgr::AnimTempo},
      {"vocal_gender", &SongMgr::VocalGender},
      {"song_path", &SongMgr::SongPath},
      {"song_file_path", &SongMgr::SongFilePath},
      {"album_art_path", &SongMgr::GetAlbumArtPath},
      {"bank", &SongMgr::Bank},
      {"rank_tier",
       [](SongMgr& self, float rank, Symbol part) { return self.RankTier(rank, part); }},
      {"num_rank_tiers", &SongMgr::NumRankTiers},
      {"rank_tier_token", &SongMgr::RankTierToken},
      {"get_random_song", &SongMgr::OnGetRandomSong},
      {"reset_shared_songs", &SongMgr::ResetSharedSongs},
      {"share_songs_anew", &SongMgr::ShareSongsAnew},
      {"is_song_shared", &SongMgr::IsSongShared},
      {"is_song_exported", &SongMgr::IsExported},
      {"check_version", &SongMgr::CheckVersion},
      {"has_missing_parts", &SongMgr::OnHasMissingParts},
      {"find_missing_parts",
       [](SongMgr& self, Symbol song, DataArrayPtr out) { self.FindMissingParts(song, out); }},
      {"song_part_rank", &SongMgr::SongPartRank},
      {"add_recent_song", &SongMgr::AddRecentSong},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void SongMgr::ContentStarted() {
  mSongs.clear();
  mRecords.clear();
}

void SongMgr::ContentLoaded(Loader* loader, ContentLocT location, Symbol pack) {
  const String folder =
      pack.Null() ? String(FileRoot()) : FileMakePath(ContentMgr::PacksFolder(), pack.View());
  AddSongData(static_cast<DataLoader*>(loader)->Data(), folder, location);
}

void SongMgr::AddSongData(DataArray* file, std::string_view folder, ContentLocT location) {
  int first = 0;
  while (first < file->Size() && file->Type(first) != kDataArray) ++first;
  for (const DataNode& element : file->Nodes(first)) {
    const DataArrayPtr record = AdmitSongRecord(element, file, folder, location);
    if (!record) continue;
    const Symbol song = record->Sym(0);
    if (mRecords.emplace(song, record).second) {
      mSongs.push_back(song);
    } else {
      Warn("A second song \"%s\" is left out: %s", song, folder);
    }
  }
}

DataArray* SongMgr::Data(Symbol song) const {
  const auto found = mRecords.find(song);
  return found == mRecords.end() ? nullptr : found->second.Get();
}

DataArray* SongMgr::Entry(Symbol song, Symbol key) const {
  const DataArray* record = Data(song);
  return record ? record->FindArray(key, false) : nullptr;
}

template <class T>
T SongMgr::Value(Symbol song, Symbol key, T fallback) const {
  const DataArray* record = Data(song);
  return record ? record->FindOr(key, fallback) : fallback;
}

String SongMgr::SongName(Symbol song) const { return Value(song, "name", String()); }
String SongMgr::SongArtist(Symbol song) const { return Value(song, "artist", String()); }
String SongMgr::SongAlbum(Symbol song) const { return Value(song, "album_name", String()); }
int SongMgr::SongAlbumTrack(Symbol song) const { return Value(song, "album_track_number", -1); }
String SongMgr::SongPack(Symbol song) const { return Value(song, "pack_name", String()); }
String SongMgr::Bank(Symbol song) const { return Value(song, "bank", String()); }
int SongMgr::AnimTempo(Symbol song) const { return Value(song, "anim_tempo", 0); }
float SongMgr::SongScrollSpeed(Symbol song) const { return Value(song, "song_scroll_speed", 0.0f); }
Symbol SongMgr::VocalGender(Symbol song) const {
  return Value<Symbol>(song, "vocal_gender", "male");
}
Symbol SongMgr::Genre(Symbol song) const { return Value<Symbol>(song, "genre", "rock"); }
Symbol SongMgr::Decade(Symbol song) const { return Value<Symbol>(song, "decade", "the00s"); }
int SongMgr::YearReleased(Symbol song) const { return Value(song, "year_released", 0); }
int SongMgr::BasePoints(Symbol song) const { return Value(song, "base_points", 0); }
float SongMgr::TuningOffset(Symbol song) const { return Value(song, "tuning_offset_cents", 0.0f); }
int SongMgr::GetVersion(Symbol song) const { return Value(song, "version", 0); }
bool SongMgr::IsTutorial(Symbol song) const { return Value(song, "tutorial", false); }
bool SongMgr::IsFake(Symbol song) const { return Value(song, "fake", false); }
bool SongMgr::IsDownload(Symbol song) const { return Value(song, "downloaded", false); }
bool SongMgr::IsExported(Symbol song) const { return Value(song, "exported", false); }
bool SongMgr::IsMaster(Symbol song) const { return Value(song, "master", false); }
bool SongMgr::IsOnDisc(Symbol song) const {
  return Value(song, "song_location", 0) == kLocationDisc;
}

DataArray* SongMgr::GetVideoVenues(Symbol song) const {
  return Value(song, "video_venues", DataArrayPtr());
}

bool SongMgr::CheckVersion(Symbol song) const {
  return HasSong(song) && GetVersion(song) <= kSongVersion;
}

String SongMgr::ByLine(Symbol song) const {
  if (!HasSong(song)) return {};
  return Localize(IsMaster(song) ? "zeb_masters" : "zeb_made_famous") + SongArtist(song);
}

void SongMgr::SongPreviewTimes(Symbol song, float& startMs, float& endMs) const {
  if (const DataArray* preview = Entry(song, "preview")) {
    startMs = preview->Float(1);
    endMs = preview->Float(2);
  }
}

DataArray* SongMgr::SongAudioData(Symbol song) const {
  const Symbol forced = DataVariable("force_song_block").LiteralText();
  if (!forced.Null() && HasSong(song)) return Data(song)->FindArray(forced);
  const bool singingAlone = TheGameConfig && TheGameConfig->IsOnlyInstrumentUsed("vocals") &&
                            !TheGameMode->Rules().isJukebox;
  DataArray* vocalBlock = singingAlone ? Entry(song, "song_vocals") : nullptr;
  return vocalBlock ? vocalBlock : Entry(song, "song");
}

String SongMgr::SongPath(Symbol song) const {
  const DataArray* block = SongAudioData(song);
  return block ? block->Find<String>("name") : String();
}

String SongMgr::SongFilePath(Symbol song, std::string_view suffix) const {
  if (!HasSong(song)) return {};
  const DataArray* alternate = Entry(song, "alternate_path");
  if (!alternate) return MakeString("%s%s", SongPath(song), suffix);
  const String base = FileGetName(SongPath(song));
  return MakeString("%s%s/%s%s", alternate->Str(1), base, base, suffix);
}

String SongMgr::GetAlbumArtPath(Symbol song) const {
  return Value(song, "album_art", false) ? SongFilePath(song, "_nomip_keep.bmp") : String();
}

int SongMgr::TrackNumOfInstrument(Symbol song, Symbol instrument) const {
  const DataArray* block = SongAudioData(song);
  const DataArrayPtr tracks = block ? block->Find<DataArrayPtr>("tracks") : DataArray::New();
  for (int i = 0; i < tracks->Size(); ++i) {
    if (tracks->Array(i)->Sym(0) == instrument) return i;
  }
  return -1;
}

bool SongMgr::IsSongMounted(Symbol song) const {
  return IsOnDisc(song) || ContentName(song).Null() || TheContentMgr->IsMounted(ContentName(song));
}
