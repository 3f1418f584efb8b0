#include "mkdisc/song/SongSource.h"

#include <algorithm>
#include <numbers>

#include "engine/os/file/Path.h"
#include "mkdisc/Converter.h"
#include "mkdisc/audio/AudioConverters.h"
#include "mkdisc/song/SongFiles.h"
#include "platform/machine/Storage.h"

namespace mkdisc {
namespace {

/// Adds a second recording of a part, as of the kick and the snare of one kit.
void MixInto(AudioClip& track, AudioClip more) {
  if (more.channels.size() > track.channels.size()) std::swap(track, more);
  // A mono recording is in the middle, where the game would pan it.
  constexpr float kMiddle = std::numbers::sqrt2_v<float> / 2;
  const float gain = more.channels.size() < track.channels.size() ? kMiddle : 1;
  for (size_t i = 0; i < track.channels.size(); ++i) {
    const std::vector<float>& from = more.channels[std::min(i, more.channels.size() - 1)];
    std::vector<float>& to = track.channels[i];
    to.resize(std::max(to.size(), from.size()));
    for (size_t frame = 0; frame < from.size(); ++frame) to[frame] += gain * from[frame];
  }
}

/// A slip of the pen would let a part sound on while its player misses.
void RemarkOnName(Job& job, Symbol track) {
  constexpr std::string_view kUnplayed[] = {"backing", "keys"};
  if (IsPlayed(track) || std::ranges::count(kUnplayed, track.View()) > 0) return;
  job.Remark(MakeString(
      "No part is called %s, so that track is backing. The parts are drum, bass, guitar and vocals",
      track));
}

void AddFile(Job& job, Symbol instrument, const String& file, std::vector<Stem>& stems) {
  constexpr size_t kStereo = 2;
  std::optional<AudioClip> clip = ReadClip(job, job.Beside(file));
  if (!clip) return;
  if (clip->channels.size() > kStereo) {
    return job.Fail(
        MakeString("%s has %d channels, and may have two", file, clip->channels.size()));
  }
  if (!stems.empty() && clip->sampleRate != stems[0].clip.sampleRate) {
    return job.Fail(MakeString("%s is at %d Hz, and the tracks before it at %d Hz", file,
                               clip->sampleRate, stems[0].clip.sampleRate));
  }
  const auto same = std::ranges::find(stems, instrument, &Stem::instrument);
  if (same == stems.end()) {
    stems.push_back({instrument, std::move(*clip)});
  } else {
    MixInto(same->clip, std::move(*clip));
  }
}

}  // namespace

void DropOwnKeys(DataArray& record) {
  for (const Symbol key : {"song", "song_vocals", "lacks", "album_art", "format", "version",
                           "alternate_path", "exported", "downloaded"}) {
    for (int i = record.Size() - 1; i > 0; --i) {
      const DataArray* entry = record.Node(i).LiteralArray();
      if (entry && entry->Size() > 0 && entry->Node(0) == DataNode(key)) record.Remove(i);
    }
  }
}

void CheckName(Job& job) {
  const String name = FileGetBase(job.Source());
  const String place = MakeString("songs/%s/%s", name, FileGetName(job.Source()));
  if (job.Source() != place) {
    return job.Fail(MakeString("A song has a folder of its own name. Move this to %s", place));
  }
  const String pack = FileMakePath(job.DiscFolder(), ".");
  const String packs = FileGetPath(pack);
  for (const String& other : platform::ListFolder(packs)) {
    const String folder = FileMakePath(packs, other);
    if (folder != pack && platform::StatusOf(FileMakePath(folder, job.WithExtension(".mid")))) {
      job.Fail(MakeString(
          "The pack %s has a song %s already. Remove that pack, or give this song another name",
          other, name));
    }
  }
  // Other rows of a list of songs have names too.
  constexpr std::string_view kRows[] = {"any", "career", "random_song", "make_a_setlist",
                                        "play_setlist"};
  const String gameSongs = DUVI_DATA_DIR "/songs";
  if (std::ranges::count(kRows, name) > 0 || platform::StatusOf(FileMakePath(gameSongs, name))) {
    job.Fail(MakeString("The game has a use for the name %s itself. Give the song another", name));
  }
}

void CheckRank(Job& job, const DataArray* record) {
  if (record->FindOr("tutorial", false) || record->FindOr("fake", false)) return;
  const DataArray* rank = record->FindArray("rank", false);
  bool hasPart = false;
  for (int i = 1; rank && i < rank->Size(); ++i) {
    const DataArrayPtr entry = rank->Array(i);
    const Symbol part = entry->Sym(0);
    if (part != "duvi" && !IsPlayed(part)) {
      return job.Fail(MakeString(
          "The rank names %s, which is none of duvi, guitar, bass, drum and vocals", part));
    }
    hasPart |= part != "duvi" && entry->Float(1) != 0;
  }
  if (!hasPart) job.Fail("The record must rank a part, as in (rank (duvi 200) (guitar 220))");
}

std::vector<Stem> ReadStems(Job& job, const DataArray* source) {
  std::vector<Stem> stems;
  for (const DataNode& node : source->FindArray("tracks")->Nodes(1)) {
    const DataArrayPtr track = node.Array(source);
    RemarkOnName(job, track->Sym(0));
    if (track->Size() < 2) job.Fail("A track needs a name and a file: (drum \"drums.ogg\")");
    for (int i = 1; !job.Failed() && i < track->Size(); ++i) {
      AddFile(job, track->Sym(0), track->Str(i), stems);
    }
  }
  if (stems.empty()) job.Fail("A song needs at least one track");
  if (job.Failed()) stems.clear();
  return stems;
}

}  // namespace mkdisc
