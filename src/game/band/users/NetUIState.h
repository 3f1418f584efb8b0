#pragma once

/// Whether a player's front end follows the session. It travels with the user's data, and scripts
/// set values of their own beside these.
enum NetUIState : int {
  kNetUIDisabled = 0,
  kNetUIEnabled = 1,
  kNetUIFirstReady = 2,
  kNetUILastReady = 4,
  kNetUIInLobbyOptions = 5,  ///< The player looks at the lobby's own options.
  kNetUINoBattles = 9,       ///< No battle may be started.
};
