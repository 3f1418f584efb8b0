#include "mkdisc/song/ChartWriter.h"

#include <algorithm>
#include <cmath>

#include "mkdisc/song/Gems.h"

namespace mkdisc {
namespace {

// What the keys of a chart mean.
constexpr int kDownbeatKey = 12;
constexpr int kBeatKey = 13;
constexpr int kFirstGemKey = 60;  ///< Each level has the octave above the last.
constexpr int kTambourineKey = 96;
constexpr int kSoloKey = 103;
constexpr int kFirstPlayerKey = 105;
constexpr int kEnergyKey = 116;
constexpr int kFirstFillKey = 120;
constexpr int kNumLanes = 5;

constexpr int kShortNote = kBeatTicks / 8;

using Bytes = std::vector<uint8_t>;

void AppendNumber(Bytes& out, uint32_t value, int bytes) {
  while (bytes-- > 0) out.push_back(value >> 8 * bytes);
}

void AppendVariableNumber(Bytes& out, uint32_t value) {
  for (int shift = 21; shift > 0; shift -= 7) {
    if (value >> shift) out.push_back(0x80 | value >> shift);
  }
  out.push_back(value & 0x7F);
}

void AppendChunk(Bytes& out, std::string_view id, const Bytes& data) {
  out.insert(out.end(), id.begin(), id.end());
  AppendNumber(out, data.size(), 4);
  out.insert(out.end(), data.begin(), data.end());
}

/// Takes its events in any order.
class MidiTrack {
 public:
  enum Meta : uint8_t {
    kText = 1,
    kName = 3,
    kLyric = 5,
    kEnd = 0x2F,
    kTempo = 0x51,
    kMeter = 0x58
  };

  explicit MidiTrack(std::string_view name) { AddText(0, kName, name); }

  void AddMeta(int tick, Meta type, const Bytes& data) {
    Bytes bytes{0xFF, type};
    AppendVariableNumber(bytes, data.size());
    bytes.insert(bytes.end(), data.begin(), data.end());
    mEvents.push_back({tick, 1, std::move(bytes)});
  }
  void AddText(int tick, Meta type, std::string_view text) {
    AddMeta(tick, type, Bytes(text.begin(), text.end()));
  }
  void AddNote(TickSpan span, int key) {
    mEvents.push_back({span.start, 2, {0x90, static_cast<uint8_t>(key), 100}});
    mEvents.push_back({span.end, 0, {0x80, static_cast<uint8_t>(key), 0}});
  }

  void AppendTo(Bytes& file) {
    std::stable_sort(mEvents.begin(), mEvents.end(), [](const Event& a, const Event& b) {
      return std::pair(a.tick, a.order) < std::pair(b.tick, b.order);
    });
    AddMeta(mEvents.back().tick, kEnd, {});
    Bytes data;
    int tick = 0;
    for (const Event& event : mEvents) {
      AppendVariableNumber(data, event.tick - std::exchange(tick, event.tick));
      data.insert(data.end(), event.bytes.begin(), event.bytes.end());
    }
    AppendChunk(file, "MTrk", data);
  }

 private:
  struct Event {
    int tick;
    int order;  ///< Within a tick: notes end, then texts, then notes begin.
    Bytes bytes;
  };

  std::vector<Event> mEvents;
};

MidiTrack TempoTrack(const Score& score) {
  MidiTrack track("TEMPO");
  track.AddMeta(0, MidiTrack::kMeter, {4, 2, 24, 8});
  float tempo = 0;
  for (const Section& section : score.sections) {
    if (std::exchange(tempo, section.beatsPerMinute) == section.beatsPerMinute) continue;
    Bytes microseconds;
    AppendNumber(microseconds, std::lround(60e6 / tempo), 3);
    track.AddMeta(section.span.start, MidiTrack::kTempo, microseconds);
  }
  return track;
}

MidiTrack BeatTrack(const Score& score) {
  MidiTrack track("BEAT");
  for (int tick = 0; tick < score.EndTick(); tick += kBeatTicks) {
    track.AddNote({tick, tick + kShortNote}, tick % kBarTicks == 0 ? kDownbeatKey : kBeatKey);
  }
  return track;
}

void AddTexts(MidiTrack& track, int tick, const Section& section) {
  for (const String& text : section.texts) track.AddText(tick, MidiTrack::kText, text);
}

MidiTrack EventTrack(const Score& score) {
  MidiTrack track("EVENTS");
  // The first section is the count-in.
  for (const Section& section : std::span(score.sections).subspan(1)) {
    if (&section == &score.sections[1]) {
      track.AddText(section.span.start, MidiTrack::kText, "[music_start]");
    }
    track.AddText(section.span.start, MidiTrack::kText, MakeString("[section %s]", section.name));
    if (section.coda) track.AddText(section.span.start, MidiTrack::kText, "[coda]");
    AddTexts(track, section.span.start, section);
  }
  track.AddText(score.EndTick(), MidiTrack::kText, "[end]");
  return track;
}

void AddTurn(MidiTrack& track, TickSpan span, int turn) {
  for (const int player : {1, 2}) {
    if (turn == 0 || turn == player) track.AddNote(span, kFirstPlayerKey + player - 1);
  }
}

/// An energy phrase is for both players, or one of them would get more energy than the other. So is
/// a fill, or one of two drummers would have to wait with theirs.
int TurnAt(const Section& section, const PartScore& part, TickSpan span) {
  const auto overlaps = [span](const TickSpan& other) {
    return other.start < span.end && span.start < other.end;
  };
  const bool forBoth =
      std::ranges::any_of(part.energy, overlaps) || std::ranges::any_of(part.fills, overlaps);
  return forBoth ? 0 : section.TurnAt(span.start);
}

void AddTurns(MidiTrack& track, const Section& section, const PartScore& part) {
  for (int start = section.span.start; start < section.span.end; start += Section::kTurnTicks) {
    const TickSpan turn{start, std::min(start + Section::kTurnTicks, section.span.end)};
    AddTurn(track, turn, TurnAt(section, part, turn));
  }
}

MidiTrack GemTrack(const Score& score, Part which, std::string_view name) {
  const PartScore& part = score.parts[which];
  MidiTrack track(name);
  for (int level = 0; level < kNumLevels; ++level) {
    const auto gemsOf = which == kDrum ? DrumGems : GuitarGems;
    for (const Gem& gem : gemsOf(part, Level{level})) {
      track.AddNote({gem.tick, gem.tick + gem.length}, kFirstGemKey + 12 * level + gem.lane);
    }
  }
  for (const Section& section : score.sections) AddTurns(track, section, part);
  for (const TickSpan span : part.solos) track.AddNote(span, kSoloKey);
  for (const TickSpan span : part.energy) track.AddNote(span, kEnergyKey);
  for (const TickSpan span : part.fills) {
    for (int lane = 0; lane < kNumLanes; ++lane) track.AddNote(span, kFirstFillKey + lane);
  }
  return track;
}

/// Each figure is a phrase.
MidiTrack VocalTrack(const Score& score) {
  const PartScore& part = score.parts[kVocals];
  MidiTrack track("PART VOCALS");
  for (const Figure& figure : part.figures) {
    if (figure.notes.empty()) continue;
    for (const Note& note : figure.notes) {
      if (figure.tambourine) {
        track.AddNote({note.tick, note.tick + kShortNote}, kTambourineKey);
      } else {
        track.AddText(note.tick, MidiTrack::kLyric, note.syllable);
        track.AddNote({note.tick, note.tick + note.length - kShortNote}, note.keys[0]);
      }
    }
    const TickSpan phrase{figure.notes.front().tick,
                          figure.notes.back().tick + figure.notes.back().length};
    AddTurn(track, phrase, TurnAt(score.SectionAt(phrase.start), part, phrase));
    for (const TickSpan span : part.energy) {
      if (span.Contains(phrase.start)) track.AddNote(phrase, kEnergyKey);
    }
  }
  return track;
}

/// Adds a section to the drum trainer's library, `delay` ticks later than the score has it, and
/// returns the number of its gems.
int AddPattern(const PartScore& drums, const Section& section, int delay, MidiTrack& library,
               MidiTrack& events) {
  const auto mark = [&](int tick, std::string_view text) {
    events.AddText(tick + delay, MidiTrack::kText, text);
  };
  mark(section.span.start, MakeString("[start_drum_trainer_beat %s]", section.name));
  AddTexts(events, section.span.start + delay, section);
  for (const TickSpan fill : drums.fills) {
    if (!section.span.Contains(fill.start)) continue;
    mark(fill.start, "[start_drum_trainer_fill]");
    mark(fill.end, "[end_drum_trainer_fill]");
  }
  mark(section.span.end, "[end_drum_trainer_beat]");

  int count = 0;
  for (const Gem& gem : DrumGems(drums, kExpert)) {
    if (!section.span.Contains(gem.tick)) continue;
    library.AddNote({gem.tick + delay, gem.tick + delay + gem.length}, kFirstGemKey + gem.lane);
    ++count;
  }
  return count;
}

/// Gems for the trainer to rewrite, and a fill that says which lanes its fills use.
MidiTrack PoolTrack(int gems) {
  MidiTrack track("PART DRUMS");
  for (int lane = 0; lane < kNumLanes; ++lane) track.AddNote({0, kBeatTicks}, kFirstFillKey + lane);
  for (int gem = 0; gem < gems; ++gem) {
    const int tick = kBarTicks + gem * kBeatTicks;
    track.AddNote({tick, tick + kShortNote}, kFirstGemKey);
  }
  return track;
}

Bytes FileBytes(std::vector<MidiTrack> tracks) {
  constexpr int kSimultaneousTracks = 1;
  Bytes header;
  for (const int field : {kSimultaneousTracks, static_cast<int>(tracks.size()), kBeatTicks}) {
    AppendNumber(header, field, 2);
  }
  Bytes file;
  AppendChunk(file, "MThd", header);
  for (MidiTrack& track : tracks) track.AppendTo(file);
  return file;
}

}  // namespace

std::vector<uint8_t> ChartBytes(const Score& score) {
  return FileBytes({TempoTrack(score), GemTrack(score, kDrum, "PART DRUMS"),
                    GemTrack(score, kBass, "PART BASS"), GemTrack(score, kGuitar, "PART GUITAR"),
                    VocalTrack(score), EventTrack(score), BeatTrack(score)});
}

std::vector<uint8_t> BeatLibraryBytes(const Score& score) {
  constexpr int kRepetitionsAhead = 4;
  MidiTrack library("PART BASS");
  MidiTrack events("EVENTS");
  int mostGems = 0;
  // A bar's rest goes before each pattern, or its first gems would count for the one before.
  int delay = 0;
  for (const Section& section : score.sections) {
    delay += kBarTicks;
    mostGems = std::max(mostGems, AddPattern(score.parts[kDrum], section, delay, library, events));
  }
  events.AddText(score.EndTick() + delay, MidiTrack::kText, "[end]");
  return FileBytes({TempoTrack(score), PoolTrack(kRepetitionsAhead * mostGems), library, events,
                    BeatTrack(score)});
}

}  // namespace mkdisc
