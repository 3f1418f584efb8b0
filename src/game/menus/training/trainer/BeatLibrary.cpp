#include "game/menus/training/trainer/BeatLibrary.h"

#include <algorithm>

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/beatmatch/conductor/DataEventList.h"
#include "engine/math/SongTime.h"
#include "engine/obj/Message.h"

namespace {

constexpr int kRedSlot = 1;
constexpr int kYellowSlot = 2;
constexpr int kBlueSlot = 3;
constexpr int kHighTomSample = 5;
constexpr int kLowTomSample = 6;

/// Returns whether the event completes the pattern.
bool ApplyEvent(BeatData& beat, const DataEvent& event) {
  const DataArray* text = event.message;
  const int tick = TruncateToInt(BeatToTick(event.start));
  const bool hasValue = text->Size() > Message::kFirstArg;
  const Symbol name = text->Sym(Message::kNameIndex);
  if (name == "start_drum_trainer_beat") {
    if (hasValue) beat.name = text->ForceSym(Message::kFirstArg);
    beat.startTick = tick;
  } else if (name == "end_drum_trainer_beat") {
    beat.endTick = tick;
    return beat.fillStart < 0 || beat.fillEnd > 0;
  } else if (name == "start_drum_trainer_fill") {
    beat.fillStart = tick;
  } else if (name == "end_drum_trainer_fill") {
    beat.fillEnd = tick;
    return beat.endTick > 0;
  } else if (name == "drum_trainer_track_speed" && hasValue) {
    beat.trackSpeed = text->Float(Message::kFirstArg);
  } else if (name == "disco_beat") {
    beat.disco = true;
  } else if (name == "tom_beat") {
    beat.tom = true;
  }
  return false;
}

/// Includes both ticks.
int CountNotes(std::span<const GameGem> gems, int first, int last) {
  int notes = 0;
  for (const GameGem& gem : gems) {
    if (gem.tick >= first && gem.tick <= last) notes += gem.NumSlots();
  }
  return notes;
}

void GetNoteCount(std::vector<BeatData>& beats, std::span<const GameGem> gems) {
  for (BeatData& beat : beats) {
    const auto first = std::ranges::lower_bound(gems, beat.startTick, {}, &GameGem::tick);
    if (first == gems.end()) return;
    const std::span own(first, std::ranges::upper_bound(gems, beat.endTick, {}, &GameGem::tick));
    beat.numNotes = CountNotes(own, beat.startTick, beat.endTick);
    beat.numFillNotes =
        CountNotes(own, beat.startTick + beat.fillStart, beat.startTick + beat.fillEnd) + 1;
  }
}

}  // namespace

int BeatData::SlotToSample(int slot) const {
  if (tom) return slot == kYellowSlot ? kHighTomSample : slot == kBlueSlot ? kLowTomSample : slot;
  if (disco) return slot == kRedSlot ? kYellowSlot : slot == kYellowSlot ? kRedSlot : slot;
  return slot;
}

std::vector<BeatData> InitBeatData(const DataEventList& events, std::span<const GameGem> gems) {
  std::vector<BeatData> beats;
  BeatData beat;
  for (int i = 0; i < events.Size(); ++i) {
    if (!ApplyEvent(beat, events.Event(i))) continue;
    if (beat.fillStart > 0) beat.fillStart -= beat.startTick;
    if (beat.fillEnd > 0) beat.fillEnd -= beat.startTick;
    if (beat.Length() > 0) beats.push_back(beat);
    beat = {};
  }
  GetNoteCount(beats, gems);
  return beats;
}
