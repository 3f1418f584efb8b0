#pragma once

#include <cstdint>
#include <optional>
#include <span>

class Mic;

/// The microphone of the player here who holds the talk button. During a song only a singer's
/// microphone is on, and this just listens in. At other times it turns one on, and off again when
/// the button is let go; a player who has none may use a spare one, or else a band mate's.
class TalkMic {
 public:
  static bool IsPressingToTalk(int player);

  /// Once a frame, once the session's state is up to date.
  void Poll();
  void Close();

  bool IsOpen() const { return mMic != nullptr; }
  /// The last frame's samples; none while it is closed.
  std::span<const int16_t> GetBuf() const;
  int GetSampleRate() const;

 private:
  bool Open(int player);
  bool LendSpare(int player);
  static Mic* FindAnyMic();

  Mic* mMic = nullptr;
  int mPlayer = -1;
  bool mInSong = false;
  bool mTurnedOn = false;
  std::optional<int> mSpare;  ///< The USB microphone that the player has been lent.
};
