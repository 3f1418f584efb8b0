#pragma once

// Small services of the front end, most of which are also script functions.

/// Registers the script functions and reads their configuration.
void UtlInit();

/// Whether this machine leads the session, as it also does when there is no leader.
bool IsLeaderLocal();
