#include "support/play/PlayTest.h"

#include "game/play/session/Game.h"
#include "support/audio/AudioRig.h"

namespace {

constexpr int kSampleRate = 8000;

constexpr char kRecord[] = R"(
  (NAME (format 2) (name "NAME") (artist "Bots") (bank "sfx/song_bank.vesk")
    (anim_tempo 32) (song_scroll_speed 2300)
    (rank (duvi 1) (drum 1) (bass 1) (guitar 1) (vocals 1))
    (song (name "songs/NAME") (midi_file "songs/NAME.mid")
      (tracks ((drum 0) (bass 1) (guitar 2) (vocals 3)))
      (pans (0 0 0 0)) (vols (0 0 0 0)) (cores (-1 -1 1 -1)))))";

}  // namespace

String PlayTest::SongFiles(std::string_view name) {
  return MakeString("packs/%s/songs/%s", name, name);
}

void PlayTest::AddSong(std::string_view name, const ChartBuilder& chart, float seconds) {
  String record = kRecord;
  for (size_t at = 0; (at = record.find("NAME", at)) != String::npos;) record.replace(at, 4, name);
  mUserFolder.Write(MakeString("packs/%s/songs/songs.dta", name), record);
  mUserFolder.Write(SongFiles(name) + ".mid", chart.File());
  mUserFolder.Write(SongFiles(name) + ".mogg",
                    MoggFile(MakeTones({100, 100, 100, 100}, seconds, 0, kSampleRate)));
}

void PlayTest::Form(const std::vector<BotBand::Part>& parts, Symbol mode) {
  Launch();
  Game().SetDrawing(false);
  mBand.emplace(Game(), parts, mode);
}

Player& PlayTest::PlayerOf(int userNum) { return *TheGame->GetPlayer(userNum); }

Picture PlayTest::DrawnScreenshot(std::string_view name) {
  DrawPicture([this] { Band().RunFrame(); });
  return Screenshot(name);
}
