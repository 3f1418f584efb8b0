#pragma once

#include <deque>

#include "e2e/harness/AppTest.h"
#include "support/play/Bot.h"

class Profile;

/// The game, worked only by its buttons: from the keyboard, or by players who each bring a
/// controller and play the songs on it. Frames are drawn only when they are looked at.
class MenuTest : public AppTest {
 protected:
  /// Starts the game and waits for the title. The keyboard's tests get a window of full size.
  void Start(bool withKeyboard = false);
  /// The users are numbered in the order in which they arrive.
  Bot& Arrive(TrackType part);

  /// These wait until the screen that follows takes input.
  void Key(std::string_view name);
  void Keys(std::initializer_list<std::string_view> names);
  void Press(VirtualPad& pad, std::initializer_list<JoypadButton> buttons);
  void Settle();
  /// Moves to the row with each token in turn and confirms it, on the first player's pad or else
  /// the keyboard. From the title it goes on to the main menu first.
  void Choose(std::initializer_list<std::string_view> tokens);

  // Steps of the way, taken by the first player, and by all where all have to.
  void GoToSongList();
  /// Everybody takes whichever character comes first.
  void BeAnybody();
  void AcceptSetup();
  /// The players play until that screen is up.
  void PlayUntil(std::string_view screen, float maxSeconds = 200);

  /// The machine's one profile.
  static Profile& Owner();
  static String Screen();
  /// The text of a label in the scene of the screen's focus panel, such as "card0/name.lbl".
  static String Text(std::string_view label);
  /// The notice that lies over the screen, if any.
  static String Notice();
  static String Song() { return Script("{meta_performer song}").Str(); }
  /// Saves shots/menus/<name>.png, once the page has come to rest.
  Picture Look(std::string_view name);

  VirtualPad& Leader() { return mPlayers.front().Pad(); }

  std::deque<Bot> mPlayers;

 private:
  void PressAsLeader(JoypadButton button, std::string_view key);
};
