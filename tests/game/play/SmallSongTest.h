#pragma once

#include "engine/math/SongPos.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "support/play/PlayTest.h"

/// Plays a chart that the test writes, at 120 beats a minute. Places in it are given in beats.
class SmallSongTest : public PlayTest {
 protected:
  static constexpr int kSoloNote = 103;
  static constexpr int kVocalPhraseNote = 105;
  static constexpr int kEnergyNote = 116;
  static constexpr int kHead = 25;  ///< Points.

  static int Tick(float beat) { return static_cast<int>(beat * kTicksPerBeat); }
  static float Ms(float beat) { return beat * 500; }

  /// A gem on each of `count` beats.
  static void Run(ChartTrack& track, int firstBeat, int count) {
    for (int i = 0; i < count; ++i) track.Gem(Tick(firstBeat + i), {1 + i % 3});
  }

  /// Four gems that make an energy phrase.
  static void Phrase(ChartTrack& track, int firstBeat) {
    Run(track, firstBeat, 4);
    track.Note(Tick(firstBeat), kEnergyNote, Tick(3.5f));
  }

  /// Ends the chart and puts it in a pack.
  void Write(int endBeat, std::string_view name = "small") {
    ChartBuilder chart = mChart;
    ChartTrack& beats = chart.AddTrack("BEAT");
    for (int beat = 0; beat <= endBeat + 8; ++beat) beats.Note(Tick(beat), beat % 4 ? 13 : 12);
    chart.AddTrack("EVENTS") = ChartTrack(mEvents).Text(Tick(endBeat), "[end]");
    AddSong(name, chart, Ms(endBeat) / 1000 + 2);
  }

  void Begin(const std::vector<BotBand::Part>& parts, int endBeat, Symbol mode = "qp_coop") {
    Write(endBeat);
    Form(parts, mode);
    if (!Band().Start("small")) Fatal("%s", testing::PrintToString(mWarnings.Take()));
  }

  void RunToBeat(float beat) { Band().RunToMs(Ms(beat)); }
  void Deploy(int userNum) { Band()[userNum].Pad().Tap(kPadSelect); }

  ChartBuilder mChart;
  ChartTrack& mDrums = mChart.AddTrack("PART DRUMS");
  ChartTrack& mBass = mChart.AddTrack("PART BASS");
  ChartTrack& mGuitar = mChart.AddTrack("PART GUITAR");
  ChartTrack& mVocals = mChart.AddTrack("PART VOCALS");
  ChartTrack mEvents{"EVENTS"};
};
