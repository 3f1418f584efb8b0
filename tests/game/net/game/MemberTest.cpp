// What a member of the band with a changed game tries on the others' screens.

#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/list/UIList.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/net/game/PeerTest.h"

namespace {

using MemberTest = PeerTest;

TEST_P(MemberTest, OnlyTheLeaderMovesTheMarkOnALedScreen) {
  ASSERT_TRUE(Reach({"song_select_screen"})) << Screen();
  const auto* songs = TheUI->CurrentScreen()->FocusPanel()->LoadedDir()->Find<UIList>("songs.lst");
  ASSERT_NE(songs->Selected(), 2);
  ComponentScrollNetMsg scroll;
  scroll.player = PeersPlayers().front();
  scroll.componentName = "songs.lst";
  scroll.selected = 2;
  Receive(Peer(), scroll);
  EXPECT_EQ(songs->Selected() == 2, IsClient());
}

INSTANTIATE_TEST_SUITE_P(As, MemberTest, testing::Values(Role::kHost, Role::kClient), NameOfRole);

}  // namespace
