#pragma once

/// Registers the game's widgets and their resources. TheUI must exist.
void WidgetsInit();
void WidgetsTerminate();
