#include "engine/os/stream/MemStream.h"
#include "engine/os/user/OnlineService.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/meters/TrackInstrument.h"
#include "game/net/session/NetSession.h"
#include "game/play/player/Player.h"
#include "support/play/PlayTest.h"

namespace {

using testing::ElementsAre;

class SetupTest : public PlayTest {
 protected:
  static DuviUser& UserAt(int userNum) { return *TheDuviUserMgr->GetDuviUser(userNum); }

  static MemStream& Fill(MemStream& stream, std::initializer_list<uint8_t> bytes) {
    for (const uint8_t byte : bytes) stream << byte;
    stream.Seek(0);
    return stream;
  }

  /// The reason for refusing the request, or -1.
  static int Refusal(std::initializer_list<uint8_t> request) {
    MemStream stream;
    int reason = -1;
    const bool accepted = TheGameConfig->AuthenticateJoin(Fill(stream, request), reason);
    EXPECT_EQ(accepted, reason == -1);
    return reason;
  }
};

TEST_F(SetupTest, CodeAndScriptsNumberTheGameplayMessagesAlike) {
  Form({});
  constexpr std::pair<std::string_view, GameplayOpcode> kOpcodes[] = {
      {"kOpHit", kOpHit},
      {"kOpPenalize", kOpPenalize},
      {"kOpUpdateCrowd", kOpUpdateCrowd},
      {"kOpFillHit", kOpFillHit},
      {"kOpHitLastUnisonGem", kOpHitLastUnisonGem},
      {"kOpFailUnisonPhrase", kOpFailUnisonPhrase}};
  for (const auto& [macro, opcode] : kOpcodes) EXPECT_EQ(Script(macro).Int(), opcode) << macro;
}

TEST_F(SetupTest, SlotsFollowTheControllers) {
  Form({{kTrackVocals}, {kTrackGuitar}, {kTrackBass}});
  EXPECT_THAT(TheDuviUserMgr->ListParticipantConfigs(),
              ElementsAre(&UserAt(1), &UserAt(0), &UserAt(2)));
  EXPECT_THAT(TheGameConfig->GetInstrumentTrackOrder(true), ElementsAre(kInstGuitar, kInstBass));
  EXPECT_FALSE(controllers::IsControllerAvailable(kControllerGuitar));
  EXPECT_TRUE(controllers::IsControllerAvailable(kControllerDrum));

  Plug("wii_rodrums");
  EXPECT_THAT(TheDuviUserMgr->GetLocalNonParticipantsWithControllerType(kControllerDrum),
              ElementsAre(&UserAt(3)));
  EXPECT_THAT(TheDuviUserMgr->GetLocalNonParticipantsWithControllerType(kControllerGuitar),
              ElementsAre());
  EXPECT_EQ(Script(R"({set $user 7} {set $parts ""}
                      {gamecfg foreach_user $user {set $parts {sprint $parts {$user get_track_sym} " "}}}
                      {sprint $parts $user})"),
            DataNode("vocals guitar bass 7"));
}

TEST_F(SetupTest, AModeTakesWhatItLacksFromTheDefaultsAndIsAnnouncedOnce) {
  Form({});
  Script(R"({new Object listener (heard 0) (mode_changed {++ [heard]})}
            {gamemode add_sink listener (mode_changed)}
            {gamemode set_mode tug_of_war 2} {gamemode set_mode tug_of_war 3})");
  EXPECT_EQ(Script("{listener get heard}"), DataNode(1));
  EXPECT_EQ(TheGameMode->PlayerNum(), 2);
  EXPECT_TRUE(TheGameMode->Rules().maxDelta && TheGameMode->Rules().enableStreak);
  EXPECT_FALSE(TheGameMode->Rules().isDuviArrangement);
}

TEST_F(SetupTest, TheEffectsSwitchHasFivePositionsWithGapsBetween) {
  Form({{kTrackGuitar}});
  const std::pair<float, int> kCases[] = {{-1, 0},    {-0.63f, -1}, {-0.4f, 1}, {0, -1},
                                          {0.05f, 2}, {0.35f, 3},   {1, 4}};
  for (const auto& [value, position] : kCases) {
    Band()[0].Pad().SetAxis(kAxisTL, value);
    RunFrames(1);
    EXPECT_EQ(controllers::GetFxSwitchPosition(0), position) << value;
  }
}

TEST_F(SetupTest, AUserTravelsWithItsPrefabAndKeepsWhatAPeerGetsWrong) {
  Form({});
  UserAt(0).SetTrackType(kTrackBass);
  UserAt(0).SetDifficulty(kDifficultyHard);
  UserAt(0).SetChar(PrefabChar::Get(0), false);
  MemStream whole;
  UserAt(0).SyncSave(whole, DuviUser::kSyncAll);
  whole.Seek(0);
  UserAt(1).SyncLoad(whole, DuviUser::kSyncAll);
  EXPECT_EQ(UserAt(1).GetTrackType(), kTrackBass);
  EXPECT_EQ(UserAt(1).GetChar(), PrefabChar::Get(0));

  MemStream damaged;
  UserAt(0).User::SyncSave(damaged, 0);
  damaged << uint32_t{0x04090401} << false << Symbol("nobody");
  damaged.Seek(0);
  UserAt(1).SyncLoad(damaged, DuviUser::kSyncAll);
  UserAt(1).SetDifficulty(Symbol("impossible"));
  EXPECT_EQ(UserAt(1).GetDifficulty(), kDifficultyHard);
  EXPECT_EQ(UserAt(1).GetTrackType(), kTrackBass);
  EXPECT_FALSE(UserAt(1).HasChar());
}

TEST_F(SetupTest, ACharacterThatAPlayerMadeTravelsWithItsName) {
  Form({});
  const auto own = std::make_shared<TourCharLocal>(PrefabChar::Get(0)->GetCharData());
  own->SetCharName("Kim");
  own->SetUnchecked(false, TourSavable::kDirtyName);
  UserAt(0).SetChar(own.get(), false);
  MemStream record;
  UserAt(0).SyncSave(record, DuviUser::kSyncAll);
  record.Seek(0);
  UserAt(1).SyncLoad(record, DuviUser::kSyncAll);
  EXPECT_EQ(UserAt(1).CharacterName(), "Kim");
}

TEST_F(SetupTest, TheMirrorIsTakenWholeOrNotAtAll) {
  Form({});
  MemStream good;
  TheGameConfig->SyncLoad(Fill(good, {0xff, 0, 0, 0, 1, 'v', 0xff, 3, 0xff, 0, 1, 0, 0, 1, 2}), 0);
  MemStream bad;
  TheGameConfig->SyncLoad(Fill(bad, {0xff, 0, 0, 0, 1, 'w', 0, 1, 2, 4, 0, 0, 0, 0, 9}), 0);
  EXPECT_EQ(TheGameConfig->GetVenueDir(TheGameConfig->GetVenue()), "v");
  EXPECT_EQ(TheGameConfig->Property("net_random_seed").Int(), 0x102);
  EXPECT_THAT(TheDuviUserMgr->ListParticipantConfigs(), ElementsAre(&UserAt(3), &UserAt(1)));
}

TEST_F(SetupTest, AJoinIsRefusedWithItsReason) {
  Form({{kTrackDrum}});
  EXPECT_EQ(Refusal({1, 0, 0, 0, 0, 1, kControllerGuitar}), GameConfig::kRefuseJoiningClosed);
  TheGameConfig->SetJoiningAllowed(true);
  TheNetSession->Settings().ClearCustomSettings();
  TheNetSession->Settings().AddCustomSetting(kSettingGuitarPlaces, 1);
  TheNetSession->Settings().AddCustomSetting(kSettingDrumPlaces, 0);
  EXPECT_EQ(Refusal({1, 0, 0, 0, 0, 1, kControllerGuitar}), GameConfig::kRefusePrivate)
      << "Nobody was invited";
  TheNetSession->InviteFriend({}, "", "");
  EXPECT_EQ(Refusal({1, 0, 0, 0, 0, 2, kControllerGuitar, kControllerNone}), -1);
  EXPECT_EQ(Refusal({0, 0, 0, 0, 0, 1, kControllerGuitar}), GameConfig::kRefusePrivate);
  EXPECT_EQ(Refusal({0, 1, 0, 0, 0, 0, 0}), GameConfig::kRefuseNotMember);
  EXPECT_EQ(Refusal({1, 0, 0, 0, 0, 1, kControllerDrum}), GameConfig::kRefuseNoRoom);
  EXPECT_EQ(Refusal({1, 0, 0, 0, 0, 5, 3, 3, 3, 3, 3}), GameConfig::kRefuseNoRoom);
  EXPECT_EQ(Refusal({0, 1, 200, 0, 0}), GameConfig::kRefuseNoRoom);
}

}  // namespace
