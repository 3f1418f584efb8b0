#pragma once

// Parts, controllers and difficulties, as enumerations and as the symbols that data uses for them.

#include "engine/system/Symbol.h"

/// A player's part.
enum TrackType : int { kTrackDrum, kTrackBass, kTrackGuitar, kTrackVocals, kTrackNone };

/// What a part is played on.
enum ControllerType : int {
  kControllerDrum,
  kControllerGuitar,
  kControllerVocals,
  kControllerNone
};

/// kNumDifficulties also stands for no difficulty.
enum Difficulty : int {
  kDifficultyEasy,
  kDifficultyMedium,
  kDifficultyHard,
  kDifficultyExpert,
  kNumDifficulties,
};

/// What decides a contest.
enum WinMetric : int { kWinMetricScore, kWinMetricStreak, kWinMetricStars };

// An unknown symbol gives the enumeration's "none".
Symbol TrackTypeToSym(TrackType type);
TrackType SymToTrackType(Symbol name);
Symbol ControllerTypeToSym(ControllerType type);
ControllerType SymToControllerType(Symbol name);
Symbol DifficultyToSym(Difficulty difficulty);
Difficulty SymToDifficulty(Symbol name);
/// Empty for a number that is no metric.
Symbol WinMetricToSym(WinMetric metric);

Difficulty DefaultDifficulty();

ControllerType TrackTypeToControllerType(TrackType type);
/// A guitar gives the guitar part, never the bass.
TrackType ControllerTypeToTrackType(ControllerType type);
/// The part's place in a band: guitar, drums, vocals, bass, and 4 for none.
int TrackTypeToGameCoopSlot(TrackType type);

/// Hides a name from other players: every character but a space becomes an X.
void CensorString(String& text);
