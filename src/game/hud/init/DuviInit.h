#pragma once

/// Registers the game's own scene classes: widgets, meters, tracks and their panels. It does so
/// only when the configuration defines the macro "INIT_DUVI".
void DuviInit();
void DuviTerminate();
