#pragma once

/// Registers the classes of venues. The renderer and the interface must be up.
void WorldInit();
void WorldTerminate();
