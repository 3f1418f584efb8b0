#pragma once

#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"

/// The song's time as the picture shows it.
inline float SongClockMs() { return TheTaskMgr->VideoSeconds() * kMsPerSecond; }
