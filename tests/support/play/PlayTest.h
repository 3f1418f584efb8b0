#pragma once

#include <optional>

#include "e2e/harness/AppTest.h"
#include "support/chart/ChartBuilder.h"
#include "support/play/BotBand.h"

class Player;

/// The real game in a song, played by bots:
///
///   Form({{kTrackGuitar}, {kTrackDrum, kDifficultyEasy}});
///   ASSERT_TRUE(Band().Start("papersatellites"));
///   Band().RunToMs(20000);
///   const Picture picture = DrawnScreenshot("verse");
///
/// Frames are not drawn until a picture is asked for, so that a whole song takes a few seconds.
class PlayTest : public AppTest {
 protected:
  /// Puts a song of all four parts, with silent audio, in a pack of the same name. Before Form.
  void AddSong(std::string_view name, const ChartBuilder& chart, float seconds);
  /// Where that puts the song's files, in the user folder, less the extension.
  static String SongFiles(std::string_view name);

  /// Launches the game and makes the band.
  void Form(const std::vector<BotBand::Part>& parts, Symbol mode = "qp_coop");
  BotBand& Band() { return mBand.value(); }
  static Player& PlayerOf(int userNum);
  /// Plays on for as long as a picture takes.
  Picture DrawnScreenshot(std::string_view name);

 private:
  std::optional<BotBand> mBand;
};
