#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "support/play/Bot.h"

class App;

/// Takes the running game into a song without its menus, and has bots play it. The first part is
/// user 0's, and so on. It needs the stepped clock, and must go before the app does.
class BotBand {
 public:
  struct Part {
    TrackType type = kTrackGuitar;
    Difficulty difficulty = kDifficultyExpert;
  };

  /// Plugs the controllers in and makes the session.
  BotBand(App& app, const std::vector<Part>& parts, Symbol mode = "qp_coop");
  ~BotBand();

  /// Runs frames until the song's count-in has begun; false when the song cannot be played.
  bool Start(Symbol song);
  /// Leaves the song for an empty screen.
  void Leave();
  Bot& operator[](int userNum) { return *mBots[userNum]; }

  /// What the bots do before a frame.
  void Play();
  void RunFrame();
  /// False if the game's time runs out first.
  bool RunUntil(const std::function<bool()>& done, float maxSeconds = 30);
  /// Until the song clock has come that far, or the game is over.
  void RunToMs(float ms);
  /// Until the game is over.
  void Finish();

 private:
  App& mApp;
  std::vector<std::unique_ptr<Bot>> mBots;
};
