#include <malloc.h>

#include "e2e/menus/MenuTest.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "platform/machine/Clock.h"

namespace {

constexpr TrackType kParts[] = {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackBass};
/// In the order of the list.
constexpr const char* kSongs[] = {"papersatellites", "slowneon", "ironweather"};
/// After this many, every size of band has played every song.
constexpr int kRound = std::size(kSongs) * std::size(kParts);

double HeapMegabytes() {
  const struct mallinfo2 heap = mallinfo2();
  return (heap.uordblks + heap.hblkhd) / 1e6;
}

class Soak : public MenuTest {
 protected:
  void SeatPlayers(size_t count) {
    while (mPlayers.size() > count) mPlayers.pop_back();
    while (mPlayers.size() < count) Arrive(kParts[mPlayers.size()]);
    RunSeconds(1);
  }

  void ChooseSong(Symbol song) {
    const auto isOnIt = [&] { return Script("{song_select_panel get last_song}").Sym() == song; };
    for (int step = 0; step < 8 && !isOnIt(); ++step) {
      Press(Leader(), {song == kSongs[0] ? kPadUp : kPadDown});
    }
    ASSERT_TRUE(isOnIt());
    Press(Leader(), {kPadGreen});
  }

  void PlayToMs(float ms) {
    ASSERT_TRUE(RunUntil(
        [&] {
          for (const Player* player : TheGame->GetActivePlayers()) {
            mPlayers[player->UserNum()].Play(*player);
          }
          return TheGame->GetSongMs() >= ms;
        },
        100));
  }

  /// How far the song's clock runs ahead of the machine's in a minute.
  double ClockDriftMs() {
    const auto lead = [] { return TheGame->GetSongMs() - platform::Clock::Nanos() / 1e6; };
    PlayToMs(5'000);
    const double before = lead();
    PlayToMs(65'000);
    return lead() - before;
  }

  void ReturnToTitle() {
    Press(Leader(), {kPadGreen});
    Press(Leader(), {kPadRed});
    for (size_t num = mPlayers.size(); num-- > 1;) Press(mPlayers[num].Pad(), {kPadRed, kPadRed});
    for (int step = 0; step < 5 && Screen() != "title_screen"; ++step) Press(Leader(), {kPadRed});
    ASSERT_EQ(Screen(), "title_screen");
  }
};

// It takes minutes and weighs a heap that the sanitizers replace, so it runs only on request: see
// docs/performance.md.
TEST_F(Soak, DISABLED_FiftySongsLeaveMemoryFlatAndTheClockTrue) {
  Start();
  std::vector<double> heap;
  for (int number = 0; number < 50; ++number) {
    SeatPlayers(1 + number % std::size(kParts));
    GoToSongList();
    ChooseSong(kSongs[number % std::size(kSongs)]);
    AcceptSetup();
    if (number % 2 == 1) {
      PlayToMs(10'000);
      Press(Leader(), {kPadStart});
      Leader().Press(kPadGreen, false);  // It may be held as a fret.
      Settle();
      Choose({"pause_restart"});
    }
    ASSERT_FALSE(HasFailure());
    const String song = Song();
    const double drift = ClockDriftMs();
    EXPECT_NEAR(drift, 0, 5);
    Look("soak");
    PlayUntil("results_screen");
    ReturnToTitle();
    heap.push_back(HeapMegabytes());
    Log("%2d %-16s %d players, drift %.2f ms, heap %.2f MB\n", number + 1, song, mPlayers.size(),
        drift, heap.back());
  }
  // With drawing the heap swings by tens of megabytes, so it is each round's least that must hold.
  const std::span<const double> all = heap;
  EXPECT_LT(std::ranges::min(all.last(kRound)), std::ranges::min(all.subspan(kRound, kRound)) + 5);
}

}  // namespace
