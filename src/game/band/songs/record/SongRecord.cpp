#include "game/band/songs/record/SongRecord.h"

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataRestricted.h"

// All of this runs under a DataErrorTrap, where reading a key is the way to check it.

namespace {

/// Records before this format keep their files in a folder of their own.
constexpr int kPresentFormat = 2;
constexpr char OLD_DLC_DIR[] = "songs/qk1/";

template <class T>
bool CanRead(const DataArray* record, Symbol key) {
  const DataErrorTrap trap;
  record->Find<T>(key);
  return !trap.Failed();
}

template <class T>
void CheckKeys(const DataArray* record, bool required, std::initializer_list<Symbol> keys) {
  for (const Symbol key : keys) {
    const DataArray* entry = record->FindArray(key, required);
    if (entry && !CanRead<T>(record, key)) {
      ScriptError(entry, "The record's %s has no value of the right kind", key);
    }
  }
}

void CheckRecord(const DataArray* record) {
  CheckKeys<String>(record, true, {"name", "artist", "bank"});
  CheckKeys<float>(record, true, {"anim_tempo", "song_scroll_speed"});
  CheckKeys<String>(record, false, {"album_name", "pack_name", "vocal_gender", "genre", "decade"});
  CheckKeys<float>(
      record, false,
      {"album_track_number", "album_art", "master", "year_released", "base_points",
       "tuning_offset_cents", "version", "tutorial", "fake", "downloaded", "exported"});
  CheckKeys<DataArrayPtr>(record, false, {"video_venues"});
  if (const DataArray* preview = record->FindArray("preview", false)) {
    constexpr int kSize = 3;
    if (preview->Size() < kSize) ScriptError(preview, "A preview needs a start and an end");
    preview->Float(1);
    preview->Float(2);
  }
  if (const DataArray* ranks = record->FindArray("rank", false)) {
    CheckKeys<float>(ranks, false, {"duvi", "guitar", "vocals", "drum", "bass"});
  }
}

void SetEntry(DataArray* record, Symbol key, const DataNode& value) {
  if (DataArray* entry = record->FindArray(key, false)) {
    entry->Resize(1);
    entry->Append(value);
  } else {
    record->Append(DataArray::Of({key, value}));
  }
}

/// The entry's path from the top of the content, where it must stay, as a path from `folder`.
String PathOf(const DataArray* entry, std::string_view folder) {
  const String path = entry->Str(1);
  const std::string_view trimmed(path.data(), path.size() - path.ends_with('/'));
  if (!FileIsSafePath(trimmed)) ScriptError(entry, "The path \"%s\" leaves its folder", path);
  return FileMakePath(folder, trimmed);
}

void AddPathInfo(DataArray* block, std::string_view folder) {
  for (const Symbol key : {"name", "midi_file"}) {
    SetEntry(block, key, PathOf(block->FindArray(key), folder));
  }
  const DataArrayPtr tracks = block->Find<DataArrayPtr>("tracks");
  for (const DataNode& track : tracks->Nodes()) track.Array(block)->Sym(0);
}

void ResolvePaths(DataArray* record, std::string_view folder) {
  AddPathInfo(record->FindArray("song"), folder);
  if (DataArray* block = record->FindArray("song_vocals", false)) AddPathInfo(block, folder);
  if (const DataArray* alternate = record->FindArray("alternate_path", false)) {
    SetEntry(record, "alternate_path", PathOf(alternate, folder) + '/');
  }
  // A pack may bring a bank of its own, or name one on the disc.
  const String ownBank = PathOf(record->FindArray("bank"), folder);
  if (FileGetStat(ownBank)) SetEntry(record, "bank", ownBank);
}

DataArrayPtr Complete(const DataArray* given) {
  const DataArray* overrides = FindSystemConfig("missing_song_data", given->Sym(0));
  const DataArrayPtr record = (overrides ? overrides : given)->Clone();
  if (overrides) DataMergeTags(record, given);
  const bool isPrivate = given->FindOr("tutorial", false) || given->FindOr("fake", false);
  if (given->FindOr("format", 0) < kPresentFormat && !isPrivate) {
    record->Append(DataArray::Of({Symbol("alternate_path"), OLD_DLC_DIR}));
  }
  return record;
}

}  // namespace

DataArrayPtr AdmitSongRecord(const DataNode& element, const DataArray* file,
                             std::string_view folder, ContentLocT location, String* fault) {
  const DataErrorTrap trap;
  DataArrayPtr record;
  if (element.Type() == kDataArray && DataIsPlain(element)) {
    record = Complete(element.LiteralArray());
    SetEntry(record, "song_location", location);
    if (location != kLocationDisc) SetEntry(record, "downloaded", true);
    CheckRecord(record);
    ResolvePaths(record, folder);
  } else {
    ScriptError(file, "A song's record must be an array of plain values");
  }
  if (!trap.Failed()) return record;
  if (fault) {
    *fault = trap.Error();
  } else {
    Warn("A song is left out: %s", trap.Error());
  }
  return nullptr;
}

bool SongHasDifficulty(const DataArray* record, Symbol part, Symbol difficulty) {
  const DataArray* lacks = record ? record->FindArray("lacks", false) : nullptr;
  const DataArray* difficulties = lacks ? lacks->FindArray(part, false) : nullptr;
  return !difficulties || !difficulties->Contains(difficulty);
}
