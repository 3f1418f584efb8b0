#pragma once

/// Reads the limits of collision-tree building from the optional "math" configuration, and
/// registers {set_bsp_params pos_tol dir_tol max_depth max_candidates check_scale}.
void MathInit();
