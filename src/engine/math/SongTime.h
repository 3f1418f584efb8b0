#pragma once

/// Conversions between ticks, beats and time in the current song, by the global maps.

#include "engine/math/BeatMap.h"
#include "engine/math/Scalar.h"
#include "engine/math/TempoMap.h"

inline constexpr float kMsPerSecond = 1000;

inline float TickToMs(float tick) { return TheTempoMap->TickToTime(tick); }
inline float TickToMs(int tick) { return TickToMs(static_cast<float>(tick)); }
inline float TickToSeconds(float tick) { return TickToMs(tick) / kMsPerSecond; }
inline float TickToBeat(int tick) { return TheBeatMap->Beat(tick); }

inline float MsToTick(float ms) { return TheTempoMap->TimeToTick(ms); }
inline int MsToTickI(float ms) { return TruncateToInt(MsToTick(ms)); }
inline float MsToBeat(float ms) { return TheBeatMap->Beat(MsToTick(ms)); }
inline float SecondsToBeat(float seconds) { return MsToBeat(seconds * kMsPerSecond); }

inline float BeatToTick(float beat) { return TheBeatMap->BeatToTick(beat); }
inline int BeatToTickI(int beat) { return TruncateToInt(BeatToTick(static_cast<float>(beat))); }
inline float BeatToMs(float beat) { return TickToMs(BeatToTick(beat)); }
inline float BeatToSeconds(float beat) { return BeatToMs(beat) / kMsPerSecond; }
