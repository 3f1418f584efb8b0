#pragma once

/// Registers the library's classes and makes the record log and the replay (matcher/Playback.h).
void BeatMatchInit();
void BeatMatchTerminate();
