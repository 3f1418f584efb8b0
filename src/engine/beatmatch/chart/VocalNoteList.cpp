#include "engine/beatmatch/chart/VocalNoteList.h"

#include <algorithm>
#include <bit>
#include <span>

#include "engine/math/TempoMap.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"

namespace {

/// A phrase opens this long before its singing when a rest comes first.
constexpr int kLeadInTicks = 640;
/// A longer wait than this becomes a rest of its own.
constexpr int kMaxLeadInTicks = 4 * kTicksPerBeat;
/// Two singers' markers that are no further apart than this mean the same phrase.
constexpr int kMarkerSlackTicks = kTicksPerBeat;
constexpr uint8_t kAllSingers = 0b11;

VocalPhrase Rest(int startTick, int endTick, int nextNote) {
  return {.tick = startTick,
          .durationTicks = endTick - startTick,
          .firstNote = nextNote,
          .endNote = nextNote};
}

void MoveStart(VocalPhrase& phrase, int tick) {
  phrase.durationTicks = std::max(phrase.EndTick() - tick, 0);
  phrase.tick = tick;
}

/// A chart that marks lines for one singer alone means them for whoever sings.
void ShareLinesOfOne(std::vector<VocalPhrase>& phrases) {
  uint8_t singers = 0;
  for (const VocalPhrase& phrase : phrases) singers |= phrase.players;
  if (std::popcount(singers) != 1) return;
  for (VocalPhrase& phrase : phrases) {
    if (phrase.players) phrase.players = kAllSingers;
  }
}

std::span<VocalNote> NotesOf(const VocalPhrase& phrase, std::vector<VocalNote>& notes) {
  return std::span(notes).subspan(phrase.firstNote, phrase.endNote - phrase.firstNote);
}

}  // namespace

VocalNoteList::VocalNoteList() {
  if (const DataArray* config = FindSystemConfig("scoring", "vocals")) {
    config->FindData("freestyle_min_duration", mFreestyleMinDurationMs);
    config->FindData("freestyle_pad", mFreestylePadMs);
  }
}

void VocalNoteList::StartPlayerPhrase(int tick, int player) {
  if (mPhrases.empty() || mPhrases.back().durationTicks != VocalPhrase::kOpen) {
    mPhrases.push_back({.tick = tick});
  } else if (tick - mPhrases.back().tick > kMarkerSlackTicks) {
    WarnOfOverlap(tick);
  }
  mPhrases.back().players |= SlotBit(player);
}

void VocalNoteList::EndPlayerPhrase(int tick, int) {
  if (mPhrases.empty()) {
    Warn("%s: vocal phrase ends at tick %i without having started", mSongName, tick);
    return;
  }
  VocalPhrase& phrase = mPhrases.back();
  const bool closed = phrase.durationTicks != VocalPhrase::kOpen;
  if (closed && tick - phrase.EndTick() > kMarkerSlackTicks) WarnOfOverlap(tick);
  phrase.durationTicks = tick - phrase.tick;
  if (phrase.durationTicks < kMarkerSlackTicks) WarnOfOverlap(tick);
}

void VocalNoteList::WarnOfOverlap(int tick) const {
  Warn("%s: confused by vocal phrase overlap around tick %i", mSongName, tick);
}

void VocalNoteList::NotesDone(const TempoMap& tempoMap) {
  if (mPhrases.empty()) {
    if (!mNotes.empty()) Warn("%s: no vocal phrases found!", mSongName);
    return;
  }
  CloseOpenPhrase();
  ShareLinesOfOne(mPhrases);
  AddLeadPhrase();
  AssignNotes();
  AssignTambourineGems();
  CloseGaps();
  for (int i = 0; i < std::ssize(mPhrases); ++i) FinishPhrase(i, tempoMap);
  mNotes.shrink_to_fit();
}

void VocalNoteList::CloseOpenPhrase() {
  VocalPhrase& last = mPhrases.back();
  if (last.durationTicks != VocalPhrase::kOpen) return;
  last.durationTicks = mNotes.empty() ? 0 : std::max(mNotes.back().EndTick() - last.tick, 0);
}

void VocalNoteList::AddLeadPhrase() {
  const int first = mPhrases.front().tick;
  mPhrases.insert(mPhrases.begin(),
                  Rest(0, first > kLeadInTicks ? first - kLeadInTicks : first, 0));
}

void VocalNoteList::AssignNotes() {
  int nextNote = 0;
  for (VocalPhrase& phrase : mPhrases) {
    nextNote = TakeNotes(phrase, nextNote);
    SetPitchRange(phrase);
  }
  if (nextNote < std::ssize(mNotes)) {
    Warn("%s: vocal notes past end of last phrase are being discarded", mSongName);
    mNotes.resize(nextNote);
  }
}

int VocalNoteList::TakeNotes(VocalPhrase& phrase, int firstNote) {
  phrase.firstNote = phrase.endNote = firstNote;
  for (; phrase.endNote < std::ssize(mNotes); ++phrase.endNote) {
    const VocalNote& note = mNotes[phrase.endNote];
    if (note.tick < phrase.tick) {
      Warn("%s: vocal note at tick %i is outside any phrases", mSongName, note.tick);
      MoveStart(phrase, note.tick);
    }
    if (note.tick >= phrase.EndTick()) break;
    phrase.percentMarked |= note.percentMarked;
  }
  if (phrase.HasNotes()) phrase.durationTicks = mNotes[phrase.endNote - 1].EndTick() - phrase.tick;
  return phrase.endNote;
}

void VocalNoteList::SetPitchRange(VocalPhrase& phrase) {
  const std::span<VocalNote> notes = NotesOf(phrase, mNotes);
  const bool spoken = std::ranges::any_of(notes, &VocalNote::phraseUnpitched);
  for (VocalNote& note : notes) {
    note.unpitched |= spoken;
    if (note.unpitched) continue;
    const auto [low, high] = std::minmax(note.startPitch, note.endPitch);
    phrase.minPitch = std::min<float>(phrase.minPitch, low);
    phrase.maxPitch = std::max<float>(phrase.maxPitch, high);
  }
}

void VocalNoteList::AssignTambourineGems() {
  auto phrase = mPhrases.begin();
  std::vector<int> kept;
  for (const int tick : mTambourineGems) {
    while (phrase != mPhrases.end() && phrase->EndTick() <= tick) ++phrase;
    if (phrase != mPhrases.end() && phrase->tick <= tick && !phrase->HasNotes()) {
      phrase->tambourine = true;
      kept.push_back(tick);
    } else {
      Warn("NOTIFY: %s: tambourine gem at tick %i not in phrase or in singing phrase; discarding",
           mSongName, tick);
    }
  }
  mTambourineGems = std::move(kept);
}

void VocalNoteList::CloseGaps() {
  std::vector<VocalPhrase> closed;
  const auto end = [&closed] { return closed.empty() ? 0 : closed.back().EndTick(); };
  for (VocalPhrase phrase : mPhrases) {
    const int entry = phrase.HasNotes() ? mNotes[phrase.firstNote].tick : phrase.tick;
    if ((phrase.HasNotes() || phrase.tambourine) && entry - end() > kMaxLeadInTicks) {
      VocalPhrase rest = Rest(end(), entry - kLeadInTicks, phrase.firstNote);
      rest.tambourine = phrase.tambourine && closed.back().tambourine;
      closed.push_back(rest);
    }
    MoveStart(phrase, end());
    closed.push_back(phrase);
  }
  mPhrases = std::move(closed);
}

void VocalNoteList::FinishPhrase(int index, const TempoMap& tempoMap) {
  VocalPhrase& phrase = mPhrases[index];
  for (VocalNote& note : NotesOf(phrase, mNotes)) {
    note.phrase = index;
    note.players = phrase.players;
  }
  phrase.ms = tempoMap.TickToTime(phrase.tick);
  phrase.durationMs = tempoMap.TickToTime(phrase.EndTick()) - phrase.ms;
  if (phrase.tambourine) return;

  const bool afterRest =
      index > 0 && !mPhrases[index - 1].HasNotes() && !mPhrases[index - 1].tambourine;
  if (!phrase.HasNotes()) {
    phrase.freestyleMs = phrase.durationMs;
  } else if (const float leadIn = mNotes[phrase.firstNote].ms - phrase.ms;
             leadIn >= mFreestyleMinDurationMs || afterRest) {
    phrase.freestyleMs = std::max(leadIn - mFreestylePadMs, 0.0f);
  }
  if (phrase.freestyleMs != 0 && !afterRest) phrase.freestylePadMs = mFreestylePadMs;
}

void VocalNoteList::GetPlayerTambourineGems(int player, std::vector<int>& ticks) const {
  ticks.clear();
  for (const int tick : mTambourineGems) {
    const auto phrase = std::ranges::upper_bound(mPhrases, tick, {}, &VocalPhrase::EndTick);
    if (phrase != mPhrases.end() && phrase->PlayableBy(player)) ticks.push_back(tick);
  }
}

int VocalNoteList::NextNoteIndex(float ms) const {
  auto note = std::ranges::upper_bound(mNotes, ms, {}, &VocalNote::ms);
  if (note != mNotes.begin() && ms <= (note - 1)->GetEndMs()) --note;
  return note == mNotes.end() ? -1 : static_cast<int>(note - mNotes.begin());
}

const VocalNote* VocalNoteList::NextNote(float ms) const {
  const int index = NextNoteIndex(ms);
  return index == -1 ? nullptr : &mNotes[index];
}

const VocalNote* VocalNoteList::NoteAt(float ms) const {
  const VocalNote* note = NextNote(ms);
  return note && note->ms <= ms ? note : nullptr;
}

float VocalNoteList::PitchAt(float ms) const {
  const VocalNote* note = NoteAt(ms);
  if (!note) return 0;
  const float glide = note->durationMs > 0 ? (ms - note->ms) / note->durationMs : 0;
  return note->startPitch * (1 - glide) + note->endPitch * glide;
}
