#include <climits>
#include <cstdlib>

#include "engine/beatmatch/chart/ChartNotes.h"
#include "engine/beatmatch/chart/SongParser.h"

using namespace chart_notes;

namespace {

/// Notes that start this close together are one chord.
constexpr int kChordTicks = 10;
/// A note no longer than this has no sustain. Nor has any drum.
constexpr int kPlainHitTicks = 160;

bool IsAmong(int note, int first, int count) { return note >= first && note < first + count; }

}  // namespace

void SongParser::OnPartText(int tick, std::string_view text) {
  if (text.starts_with('[')) return ParseText(tick, text.substr(1));
  if (!InSection(tick)) return;
  mSink.AddLyricEvent(mTrack, tick, text);
  if (mState.kind == TrackKind::kVocals) OnVocalSyllable(tick, text);
}

// Only "[mix <difficulty> <submix>]" is the parser's; other commands are for MidiParsers.
void SongParser::ParseText(int tick, std::string_view command) {
  constexpr std::string_view kMix = "mix ";
  if (!command.starts_with(kMix)) return;
  command.remove_prefix(kMix.size());
  const int difficulty = ConsumeNumber(command);
  if (difficulty >= mNumDifficulties) return Error("a mix is for no difficulty", tick);
  if (!command.empty()) command.remove_prefix(1);
  mSink.AddMix(mTrack, tick, difficulty, command.substr(0, command.find(']')));
}

void SongParser::OnGemTrackNote(int tick, int note, bool on) {
  if (note == kCommon) return OnPhraseNote(tick, kCommonPhrase, on);
  if (note == kSolo) return OnPhraseNote(tick, kSoloPhrase, on);
  if (IsAmong(note, kFirstFillLane, mNumSlots)) return OnFillNote(tick, note - kFirstFillLane, on);
  if (const std::optional<int> player = MarkedPlayer(note)) {
    return SetActivePlayer(tick, *player, on);
  }
  if (mState.drumStyle && IsAmong(note, kFirstDrumMapLane, kNumDrumMapLanes)) {
    return mSink.DrumMapLane(mTrack, tick, note - kFirstDrumMapLane, on);
  }
  if (!IsAmong(note, kFirstGem, kOctave * mNumDifficulties)) return;

  const int difficulty = (note - kFirstGem) / kOctave;
  const int lane = (note - kFirstGem) % kOctave;
  DifficultyInfo& info = mState.difficulties[difficulty];
  if (lane == kForceNoStrum || lane == kForceStrum) {
    TickRange& range = lane == kForceStrum ? info.forcedStrum : info.forcedNoStrum;
    if (on) {
      range = {tick, INT_MAX};
    } else if (range.start != kClosed) {
      range.end = tick;
    }
  } else if (lane < mNumSlots && on) {
    info.lanes[lane] = {tick, mActivePlayers};
  } else if (lane < mNumSlots) {
    OnGemEnd(tick, difficulty, lane);
  }
}

void SongParser::OnPhraseNote(int tick, BeatmatchPhraseType type, bool on) {
  const int start = std::exchange(mState.phraseStarts[type], on ? tick : kClosed);
  if (on || start == kClosed || !InSection(start)) return;
  const float ms = TimeAt(start);
  mSink.AddPhrase(type, InternalSongParserSink::kAllDifficulties, mTrack,
                  {ms, start, TimeAt(tick) - ms, tick - start});
}

void SongParser::OnFillNote(int tick, int lane, bool on) {
  if (!on && mState.fillStart != kClosed && InSection(mState.fillStart)) {
    mSink.AddDrumFill(mTrack, mState.fillLanes, mState.fillStart, tick);
  }
  mState.fillStart = on ? tick : kClosed;
  mState.fillLanes = on ? mState.fillLanes | SlotBit(lane) : 0;
}

std::optional<int> SongParser::MarkedPlayer(int note) const {
  if (!IsAmong(note, mFirstPlayerNote, kNumMarkedPlayers)) return std::nullopt;
  return note - mFirstPlayerNote;
}

void SongParser::SetActivePlayer(int tick, int player, bool on) {
  if (!mSeparateParts || mNumPlayers <= 1) return;
  const auto type = static_cast<BeatmatchPhraseType>(kPlayer1Phrase + player);
  if (on && mState.phraseStarts[type] != kClosed) {
    return Error("a player's phrase starts twice", tick);
  }
  OnPhraseNote(tick, type, on);
  mActivePlayers = on ? mActivePlayers | SlotBit(player) : mActivePlayers & ~SlotBit(player);
  for (DifficultyInfo& info : mState.difficulties) {
    for (GemInProgress& gem : info.lanes) {
      if (gem.tick == tick) gem.players = mActivePlayers;
    }
  }
}

void SongParser::OnGemEnd(int tick, int difficulty, int lane) {
  DifficultyInfo& info = mState.difficulties[difficulty];
  const GemInProgress gem = info.lanes[lane];
  if (gem.tick == kClosed || !InSection(gem.tick)) return;

  StrumMode strumMode = kStrumDefault;
  if (info.forcedStrum.Contains(gem.tick)) strumMode = kStrumForceOn;
  if (info.forcedNoStrum.Contains(gem.tick)) strumMode = kStrumForceOff;
  const float ms = TimeAt(gem.tick);
  mSink.AddMultiGem(difficulty, {.track = mTrack,
                                 .slots = ComputeSlots(info, lane),
                                 .ms = ms,
                                 .durationMs = TimeAt(tick) - ms,
                                 .tick = gem.tick,
                                 .durationTicks = tick - gem.tick,
                                 .ignoreDuration = mIgnoreDurations || mState.drumStyle ||
                                                   tick - gem.tick <= kPlainHitTicks,
                                 .players = gem.players,
                                 .strumMode = strumMode});
}

// Closes the lanes that it gives, so a chord is delivered once. Drums have no chords.
int SongParser::ComputeSlots(DifficultyInfo& info, int lane) const {
  const int start = info.lanes[lane].tick;
  int slots = 0;
  for (int slot = 0; slot < mNumSlots; ++slot) {
    int& other = info.lanes[slot].tick;
    const bool together = other != kClosed && std::abs(other - start) <= kChordTicks;
    if (mState.drumStyle ? slot != lane : !together) continue;
    slots |= SlotBit(slot);
    other = kClosed;
  }
  return slots;
}
