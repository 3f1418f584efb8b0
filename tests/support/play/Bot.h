#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "engine/beatmatch/TrackType.h"
#include "engine/os/input/VirtualPad.h"

class Player;
class Singer;

/// Plays one user's part as a person would: with the buttons of a controller, which it plugs in,
/// and for vocals with a voice at a microphone. Unless told otherwise it makes no mistake, and does
/// nothing that the chart does not ask for.
class Bot {
 public:
  explicit Bot(TrackType part);
  /// Moves the buttons of a controller that is there already, and has no pad of its own.
  using Hand = std::function<void(JoypadButton, bool held)>;
  Bot(TrackType part, Hand hand);
  ~Bot();

  VirtualPad& Pad() { return *mPad; }
  /// Only a singer has one.
  Singer& Voice() { return *mSinger; }
  /// The singer is idle from then on.
  void UnplugMicrophone();
  /// Lets the gems go by whose index `skips` accepts.
  void Skip(std::function<bool(int gem)> skips) { mSkips = std::move(skips); }
  /// An idle bot leaves its controller to the test.
  void SetIdle(bool idle);
  /// Sings this many semitones off.
  void SetDetune(float semitones) { mDetune = semitones; }

  /// Does what falls due by the song time of the player's last poll.
  void Play(const Player& player);
  /// Strums or drums a lane, whatever the chart says.
  void Swing(int lane) { Strike(1 << lane); }

 private:
  void PlayGems(const Player& player, float fromMs, float toMs);
  void Strike(int lanes);
  void Tap(JoypadButton button);
  void Sing(float fromMs, float toMs);

  TrackType mPart;
  std::optional<VirtualPad> mPad;
  Hand mHand;
  std::unique_ptr<Singer> mSinger;
  std::function<bool(int gem)> mSkips;
  bool mIdle = false;
  float mDetune = 0;
  float mPlayedToMs = 0;
};
