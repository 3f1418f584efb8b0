#pragma once

/// Registers "TrackDir" and "TrackWidget".
void TrackInit();
