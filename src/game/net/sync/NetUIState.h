#pragma once

/// Whether a player's front end follows the session. It travels with the user's data, and scripts
/// set values of their own beside these.
enum NetUIState : int {
  kNetUIDisabled = 0,
  kNetUIEnabled = 1,
  kNetUIFirstReady = 2,
  kNetUILastReady = 4,
};
