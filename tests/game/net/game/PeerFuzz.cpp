// What the other machine of a session says, on the way to a song and during it.

#include "engine/obj/ObjDirItr.h"
#include "engine/ui/UIScreen.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/game/PeerTest.h"
#include "game/net/game/WireCases.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/sync/SyncStore.h"
#include "game/net/sync/Synchronizable.h"
#include "game/play/session/PlayMessages.h"
#include "support/fuzz/Fuzz.h"

namespace {

class PeerFuzz : public PeerTest {
 protected:
  void Seed(const NetMessage& msg) { mSeeds.push_back(FuzzSeed(FrameOf(msg))); }

  /// What suits the session that there is, and one message of every kind.
  void SeedAllKinds() {
    for (const int player : PeersPlayers()) {
      Seed(ChangePlayerMsg(UserAt(player), ~0u));
      Seed(ChangePlayerMsg(UserAt(player), DuviUser::kSyncSettings));
      Seed(NewPlayerMsg(UserAt(player)));
      Seed(AddPlayerRequestMsg(UserAt(player)));
    }
    const auto own = std::make_shared<TourCharLocal>(PrefabChar::Get(0)->GetCharData());
    UserAt(3).SetChar(own.get(), false);
    Seed(ChangePlayerMsg(UserAt(3), DuviUser::kSyncChar));
    for (const char* tag : {"gamecfg", "sessionsettings", "quickplay_performer", "dazi_panel"}) {
      Seed(SyncObjMsg(*TheSyncStore->GetSyncObj(tag), ~0u));
    }
    for (const UIScreen* screen : ObjDirItr<UIScreen>(ObjectDir::sMainDir, false)) {
      NetGotoScreenMsg request;
      request.screenName = screen->Name();
      if (IsClient()) Seed(request);
    }
    for (size_t code = 0; code < std::size(kMessages); ++code) {
      mSeeds.push_back(static_cast<char>(code) + FuzzSeed(Hex(kMessages[code].payload)));
    }
  }

  /// Each input is a frame. They come in rounds, each in a new session at one of the stages, and
  /// those that would take the players elsewhere count only towards the end of a round.
  void FuzzAt(std::span<const Stage> stages, int roundLength) {
    int left = roundLength;
    Fuzz(mSeeds, [&](std::string_view frame) {
      if (left == 0) {
        const size_t choice = std::hash<std::string_view>()(frame);
        if (!Reach(stages[choice % stages.size()])) Fatal("Stuck on %s", Screen());
        if (Screen() == "game_screen") JumpIntoTheSong(choice / stages.size());
        left = roundLength;
      }
      if (left > roundLength / 4 && LeadsAway(frame)) return true;
      --left;
      ReceiveFrame(Peer(), FuzzBytes(frame));
      Play(1);
      mWarnings.Take();
      return true;
    });
  }

 private:
  static bool LeadsAway(std::string_view frame) {
    static const std::set<std::string_view> kNames{
        "SyncObjMsg",    "PlayerLeftMsg",  "BeginLoadingMsg", "EndGameMsg",
        "KickPlayerMsg", "RestartGameMsg", "SharedSongsMsg"};
    const size_t code = frame.empty() ? 0 : static_cast<uint8_t>(frame.front());
    if (code >= std::size(kMessages)) return false;
    const std::string_view name = kMessages[code].name;
    return kNames.contains(name) || name.ends_with("ScreenMsg");
  }

  void JumpIntoTheSong(size_t choice) {
    constexpr int kSongSeconds = 100;
    Script(MakeString("{beatmatch jump %d}", choice % kSongSeconds * 1000));
  }

  std::vector<std::string> mSeeds;
};

TEST_P(PeerFuzz, Menus) {
  constexpr Stage kStages[] = {{"matchmaking_screen"}, {"matchmaking_screen", "", kTrackDrum},
                               {"song_sync_screen"},   {"song_select_screen"},
                               {"setup_screen"},       {"setup_screen", "slowneon", kTrackGuitar},
                               {"results_screen"}};
  ASSERT_TRUE(Reach({"setup_screen"})) << Screen();
  for (const char* widget : {"songs.lst", "char.lst", "choices.lst", "part_guitar.btn"}) {
    ComponentScrollNetMsg scroll;
    ComponentSelectNetMsg select;
    ComponentFocusNetMsg focus;
    for (ComponentNetMsg* msg : std::array<ComponentNetMsg*, 3>{&scroll, &select, &focus}) {
      msg->player = PeersPlayers().front();
      msg->componentName = widget;
      Seed(*msg);
    }
  }
  Seed(DataArrayMsg(Script("(net_menu_delegator show_song slowneon)").Array()));
  Seed(LocalSongsMsg(PeersPlayers(), {"slowneon"}));
  Seed(SharedSongsMsg({"slowneon"}));
  SeedAllKinds();
  FuzzAt(kStages, 400);
}

TEST_P(PeerFuzz, Song) {
  constexpr int kNumOpcodes = 29;
  constexpr Stage kStages[] = {{"game_screen", "ironweather"},
                               {"game_screen", "slowneon"},
                               {"game_screen", "papersatellites"},
                               {"game_screen", "ironweather", kTrackGuitar},
                               {"game_screen", "ironweather", kTrackDrum},
                               {"game_screen", "slowneon", kTrackVocals}};
  ASSERT_TRUE(Reach(kStages[0])) << Screen();
  for (const int player : PeersPlayers()) {
    for (int opcode = 0; opcode < kNumOpcodes; ++opcode) {
      Seed(PlayerGameplayMsg(player, opcode, 1, 2, 0));
    }
    PlayerStatsMsg stats;
    stats.player = player;
    Seed(stats);
  }
  SeedAllKinds();
  FuzzAt(kStages, 1000);
}

INSTANTIATE_TEST_SUITE_P(As, PeerFuzz, testing::Values(Role::kHost, Role::kClient), NameOfRole);

}  // namespace
