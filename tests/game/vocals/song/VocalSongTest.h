#pragma once

#include "game/play/SmallSongTest.h"
#include "game/vocals/player/VocalPlayer.h"

/// A small song for a singer, who is user 0.
class VocalSongTest : public SmallSongTest {
 protected:
  static constexpr int kPhraseValue = 1000;
  static constexpr int kFirstSingerNote = 105;
  static constexpr int kTambourineNote = 96;

  /// A phrase of four beats, sung on two notes a fourth apart.
  void Line(int beat, int singer = 0) {
    mVocals.Note(Tick(beat), kFirstSingerNote + singer, Tick(3.75f));
    mVocals.Sing(Tick(beat), 57, Tick(1.5f), "Hel-").Sing(Tick(beat + 2), 62, Tick(1.5f), "lo");
  }

  void EnergyLine(int beat) {
    Line(beat);
    mVocals.Note(Tick(beat), kEnergyNote, Tick(3.75f));
  }

  /// A phrase of four beats, spoken in words that touch.
  void SpokenLine(int beat) {
    mVocals.Note(Tick(beat), kFirstSingerNote, Tick(3.75f));
    for (const float at : {0.0f, 1.0f, 2.0f}) {
      mVocals.Sing(Tick(beat + at), 60, Tick(1), "word#");
    }
  }

  /// A phrase of four beats with a gem on each.
  void Shake(int beat) {
    mVocals.Note(Tick(beat), kFirstSingerNote, Tick(3.75f));
    for (int i = 0; i < 4; ++i) mVocals.Note(Tick(beat + i), kTambourineNote);
  }

  static VocalPlayer& Vocalist(int userNum = 0) {
    return dynamic_cast<VocalPlayer&>(PlayerOf(userNum));
  }

  void JumpToBeat(float beat) {
    TheGame->Jump(Ms(beat), true);
    TheGame->Start();
    ASSERT_TRUE(Band().RunUntil([] { return !TheGame->IsWaiting(); }));
  }
};
