// How a rival on another machine is shown.

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "game/band/users/DuviUser.h"
#include "game/net/game/PeerTest.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

using OpponentTest = PeerTest;

TEST_P(OpponentTest, ASingerSpeaksOnlyWhenHeardThere) {
  ASSERT_TRUE(Reach({"game_screen", "papersatellites", kTrackVocals})) << Screen();
  auto& singer = dynamic_cast<VocalPlayer&>(*UserAt(PeersPlayers().front()).GetPlayer());
  ASSERT_TRUE(PlayUntil(
      [&] {
        const VocalNote* note = singer.NoteList().NoteAt(singer.PollMs());
        return note && note->unpitched;
      },
      3000));
  Play(1);
  EXPECT_EQ(singer.LastFrame().score, 0);
  singer.Handle(Message("remote_vocal_state", 0, true, 0), true);
  Play(1);
  EXPECT_EQ(singer.LastFrame().score, 1);
}

INSTANTIATE_TEST_SUITE_P(As, OpponentTest, testing::Values(Role::kHost), NameOfRole);

}  // namespace
