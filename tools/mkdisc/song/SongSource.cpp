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

}  // namespace

void CheckName(Job& job) {
  const String name = FileGetBase(job.Source());
  const String place = MakeString("songs/%s/%s", name, name);
  if (job.Source() != place + ".song") {
    return job.Fail(MakeString("A song has a folder of its own name. Move this to %s.song", place));
  }
  const String pack = FileMakePath(job.DiscFolder(), ".");
  const String packs = FileGetPath(pack);
  for (const String& other : platform::ListFolder(packs)) {
    const String folder = FileMakePath(packs, other);
    if (folder != pack && platform::StatusOf(FileMakePath(folder, place + ".mid"))) {
      job.Fail(
          MakeString("The pack %s has a song %s already. Give this one another name", other, name));
    }
  }
  const String gameSongs = DUVI_DATA_DIR "/songs";
  if (platform::StatusOf(FileMakePath(gameSongs, name))) {
    job.Fail(MakeString("The game has a song %s already. Give this one another name", name));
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
  const DataArray* tracks = source->FindArray("tracks");
  for (int i = 1; !job.Failed() && i < tracks->Size(); ++i) {
    const DataArrayPtr track = tracks->Array(i);
    const String name = track->Str(1);
    std::optional<AudioClip> clip = ReadClip(job, job.Beside(name));
    if (!clip) break;
    if (clip->channels.size() > 2) {
      job.Fail(MakeString("%s has %d channels, and may have two", name, clip->channels.size()));
    } else if (!stems.empty() && clip->sampleRate != stems[0].clip.sampleRate) {
      job.Fail(MakeString("%s is at %d Hz, and the tracks before it at %d Hz", name,
                          clip->sampleRate, stems[0].clip.sampleRate));
    }
    const auto same = std::ranges::find(stems, track->Sym(0), &Stem::instrument);
    if (same == stems.end()) {
      stems.push_back({track->Sym(0), std::move(*clip)});
    } else {
      MixInto(same->clip, std::move(*clip));
    }
  }
  if (stems.empty()) job.Fail("A song needs at least one track");
  return job.Failed() ? std::vector<Stem>() : stems;
}

}  // namespace mkdisc
