#pragma once

/// CharInit's step for the classes that move bones after the clips, and for the hair's script
/// function.
void CharMotionInit();
