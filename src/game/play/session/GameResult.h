#pragma once

/// How a song ended; the argument of the session's "game_ended".
enum GameResult : int {
  kGameRestart,
  kGameLost,
  kGameWon,
  kGameWonDuvi0,
  kGameWonDuvi1,
  kGameTie,
  kGameWonFinale,  ///< Won, and the song ends with the endgame sequence.
};
