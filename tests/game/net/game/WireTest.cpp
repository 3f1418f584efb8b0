#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/Compress.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/SetupMessages.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/tour/BattleMessages.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/sync/MetaMessages.h"
#include "game/net/game/NetGameTest.h"
#include "game/net/game/WireCases.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/sync/SyncMessages.h"
#include "game/play/session/PlayMessages.h"
#include "support/fuzz/Fuzz.h"

namespace {

NetBlob Inflated(const NetMessage& msg) {
  MemStream payload(PayloadOf(msg));
  const int plainSize = payload.Get<int32_t>();
  const NetBlob plain = DecompressMem(payload.Get<NetBlob>(), 1000).value();
  EXPECT_EQ(std::ssize(plain), plainSize);
  return plain;
}

class WireTest : public NetGameTest {
 protected:
  WireTest() {
    JoinWith("wii_roguitar");
    Admit(kPeer);
    Admit(kOtherPeer);
  }

  bool IsFrameDropped(uint8_t code, NetBlob payload) {
    payload.insert(payload.begin(), code);
    ReceiveFrame(kPeer, std::move(payload));
    return mWarnings.Take("it is not allowed") == 0 && mWarnings.Take("Dropped") == 1;
  }
};

TEST_F(WireTest, EveryMessageHasItsCodeAndLayoutAndIsDroppedWhenItsLengthIsWrong) {
  for (uint8_t code = 0; code < std::size(kMessages); ++code) {
    SCOPED_TRACE(kMessages[code].name);
    const std::unique_ptr<NetMessage> msg = TheNetMessageFactory->CreateNetMessage(code);
    ASSERT_STREQ(msg->Name(), kMessages[code].name);

    NetBlob payload = Hex(kMessages[code].payload);
    BufStream in(payload);
    msg->Load(in);
    EXPECT_TRUE(in.Eof() && !in.Fail());
    const bool isPacked = code == LocalSongsMsg().ByteCode() || code == SharedSongsMsg().ByteCode();
    EXPECT_TRUE(isPacked || PayloadOf(*msg) == payload);

    for (size_t length = 0; length < payload.size(); ++length) {
      EXPECT_TRUE(IsFrameDropped(code, NetBlob(payload.begin(), payload.begin() + length)));
    }
    payload.push_back(0);
    EXPECT_TRUE(IsFrameDropped(code, payload));
  }
}

TEST_F(WireTest, ARestartOutsideASongIsIgnored) {
  TheSessionMgr->SetLeaderNum(1);
  Receive(kPeer, RestartGameMsg());
  EXPECT_EQ(CurrentScreen(), "one_screen");
}

using WireFuzz = WireTest;

TEST_F(WireFuzz, NetMessage) {
  std::vector<std::string> seeds;
  for (size_t code = 0; code < std::size(kMessages); ++code) {
    seeds.push_back(static_cast<char>(code) + FuzzSeed(Hex(kMessages[code].payload)));
  }
  seeds.push_back(FuzzSeed(FrameOf(ChangePlayerMsg(UserAt(1), ~0))));
  seeds.push_back(FuzzSeed(FrameOf(NewPlayerMsg(UserAt(1)))));

  Game().SetDrawing(false);
  Fuzz(seeds, [&](std::string_view frame) {
    if (UserAt(1).MachineID() != kPeer) Admit(kPeer);
    ReceiveFrame(kPeer, FuzzBytes(frame));
    RunFrames(1);
    TakeSent();
    mWarnings.Take();
    return true;
  });
}

TEST_F(WireTest, FieldsOfOneWidthTravelInTheirOrder) {
  EXPECT_EQ(PayloadOf(PlayerGameplayMsg(300, 257, 1, 2, 3)),
            Hex("2c 01 00000001 00000002 00000003"));
  EXPECT_EQ(PayloadOf(JoinResponseMsg(kJoinNoRoom, -1)), Hex("00000003 ffffffff 00000000"));
  EXPECT_EQ(PayloadOf(LocalBattlesMsg({2}, {"a"}, {})),
            Hex("00000001 00000002 00000001 00000001 'a' 00000000"));
  EXPECT_EQ(Inflated(LocalSongsMsg({1, 3}, {"ab"})), Hex("02 01 03 00000001 00000002 'ab'"));
  EXPECT_EQ(Inflated(SharedSongsMsg(std::vector<Symbol>())), Hex("00000000"));

  PlayerStatsMsg result;
  MemStream in(Hex(kMessages[result.ByteCode()].payload));
  result.Load(in);
  const Stats& stats = result.stats;
  EXPECT_EQ(
      std::tuple(stats.mHitCount, stats.mLongestStreak, stats.mSavedCount, stats.mFillHitCount,
                 stats.mStrummedUp, stats.mDeployCount, result.score, stats.mBestSolo),
      std::tuple(2, 3, 4, 5, true, 6, 7, 8));
}

TEST_F(WireTest, ASizeThatCannotBeRightDropsTheMessage) {
  const uint8_t songs = LocalSongsMsg().ByteCode();
  for (const char* payload : {
           "ffffffff 0000000a 01 0500 faff 00 00000000",
           "7fffffff 0000000a 01 0500 faff 00 00000000",
           "00000006 0000000a 01 0500 faff 00 00000000",
           "00000005 7fffffff 01 0500 faff 00 00000000",
           "00000005 0000000a 01 0500 0000 00 00000000",
           "00000005 0000000a 01 0500 faff 00 7fffffff",
       }) {
    EXPECT_TRUE(IsFrameDropped(songs, Hex(payload))) << payload;
  }
  EXPECT_TRUE(IsFrameDropped(songs, PayloadOf(LocalSongsMsg({1}, {String(512, 'x')}))));
}

TEST_F(WireTest, OnlyTheLeaderSharesListsAndEachMachineSpeaksForItsOwnPlayers) {
  PlayerStatsMsg stats;
  stats.player = 2;
  EXPECT_TRUE(IsDropped(kPeer, stats));
  EXPECT_FALSE(IsDropped(kOtherPeer, stats));
  EXPECT_TRUE(IsDropped(kPeer, LocalSongsMsg({1, 2}, {})));
  EXPECT_TRUE(IsDropped(kPeer, LocalBattlesMsg({0}, {}, {})));

  TheSessionMgr->SetLeaderNum(2);
  EXPECT_TRUE(IsDropped(kPeer, SharedSongsMsg({"a"})));
  EXPECT_TRUE(IsDropped(kPeer, SharedBattlesMsg({}, {})));
  EXPECT_FALSE(IsDropped(kOtherPeer, SharedBattlesMsg({}, {})));
}

TEST_F(WireTest, NobodyPlaysForAnotherMachineAndStrangersAskInVain) {
  EXPECT_TRUE(IsDropped(kPeer, PlayerGameplayMsg(0, 1)));
  EXPECT_TRUE(IsDropped(kOtherPeer, PlayerGameplayMsg(1, 1)));

  constexpr uint32_t kStranger = 999;
  EXPECT_TRUE(IsDropped(kStranger, TriggerBackSoundMsg()));
  EXPECT_TRUE(IsDropped(kStranger, SetPlayerTrackTypeMsg(0, "bass")));
  EXPECT_FALSE(IsDropped(kPeer, SetPlayerTrackTypeMsg(0, "bass")));

  Script("{gamecfg set_active_roster TRUE}");
  Receive(kPeer, PlayerLeftMsg(1));
  EXPECT_TRUE(IsDropped(kOtherPeer, PlayerGameplayMsg(1, 1)));
  EXPECT_FALSE(IsDropped(kPeer, PlayerGameplayMsg(1, 1)));
  TheSessionMgr->SetLeaderNum(2);
  EXPECT_FALSE(IsDropped(kOtherPeer, PlayerGameplayMsg(1, 1)));
}

TEST_F(WireTest, OnlyTheLeadersMachineActsForAll) {
  const auto forged = [](const char* command) { return DataArrayMsg(Script(command).Array()); };
  SyncObjMsg setUp(*TheGameConfig, ~0u);
  setUp.data.front() = 1;
  for (const uint32_t member : {kPeer, kOtherPeer}) {
    EXPECT_TRUE(IsDropped(member, forged("(net_gameplay_delegator set_name gone)")));
    EXPECT_TRUE(IsDropped(member, forged("(net_menu_delegator set_name gone)")));
    EXPECT_TRUE(IsDropped(member, forged("(net_menu_delegator use_no_fail 1)")));
    EXPECT_TRUE(IsDropped(member, RestartGameMsg()));
    EXPECT_TRUE(IsDropped(member, SetPlayerDifficultyMsg(0, "easy")));
    Receive(member, setUp);
  }
  EXPECT_EQ(TheSessionMgr->GetLeaderNum(), 0);

  TheSessionMgr->SetLeaderNum(2);
  EXPECT_TRUE(IsDropped(kPeer, forged("(net_menu_delegator use_no_fail 0)")));
  EXPECT_FALSE(IsDropped(kOtherPeer, forged("(net_menu_delegator use_no_fail 0)")));
  EXPECT_FALSE(IsDropped(kOtherPeer, SetPlayerDifficultyMsg(0, "easy")));
  Receive(kOtherPeer, setUp);
  EXPECT_EQ(TheSessionMgr->GetLeaderNum(), 1);
}

TEST_F(WireTest, APartIsSetOnlyForAPlayerAndATypeThatExist) {
  Receive(kPeer, SetPlayerTrackTypeMsg(0, "bass"));
  for (const auto& [player, part] : {std::pair(4, "bass"), {0, "drum"}, {0, "bongo"}}) {
    EXPECT_TRUE(IsDropped(kPeer, SetPlayerTrackTypeMsg(player, part)));
  }
  TheSessionMgr->SetLeaderNum(1);
  Receive(kPeer, SetPlayerDifficultyMsg(-1, "easy"));
  Receive(kPeer, ReassignPlayerTrackTypeMsg(0, 5));
  Receive(kPeer, ReassignPlayerTrackTypeMsg(9, kTrackDrum));
  EXPECT_EQ(UserAt(0).GetTrackType(), kTrackBass);

  Receive(kPeer, ReassignPlayerTrackTypeMsg(0, kTrackVocals));
  Receive(kPeer, ReassignPlayerTrackTypeMsg(1, kTrackVocals));
  EXPECT_EQ(UserAt(0).GetTrackType(), kTrackVocals);
  EXPECT_NE(UserAt(1).GetTrackType(), kTrackVocals);
}

TEST_F(WireTest, AnotherMachinesBackSoundIsHeard) {
  const Sequence* sound = TheSynth->Find<Sequence>("button_down");
  ASSERT_TRUE(sound);
  EXPECT_TRUE(sound->Instances().empty());
  Receive(kPeer, TriggerBackSoundMsg());
  EXPECT_FALSE(sound->Instances().empty());
}

}  // namespace
