#pragma once

// The script functions by which a venue chooses the kind of its next camera shot. A category such
// as NORMAL1010 has a digit for each of the band's four places, which is 1 for those in view.

/// Registers "get_coop_camera_flags", "get_h2h_camera_flags" and "set_camera_solo_mode".
void CameraChoiceInit();
