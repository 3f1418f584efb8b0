#include "engine/beatmatch/matcher/TrackWatcherParent.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuviRemote.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/bandprofile/DuviProfilePanel.h"
#include "game/menus/bandselect/DuviCreatePanel.h"
#include "game/menus/bandselect/DuviManagement.h"
#include "game/menus/bandselect/DuviProvider.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/net/messages/SyncRecord.h"

namespace {

/// Hands over one battle of two songs.
struct OneBattle : TourBattleSource {
  void ExtractChallengeEvents(TourChallenge& challenge, std::list<Symbol>& names) override {
    auto event = std::make_unique<TourChallengeEvent>(*TheSongMgr, "duel");
    event->SetBattleId(7);
    event->AddSong("slowneon");
    event->AddSong("ironweather");
    event->EditRules().noOverdrive = true;
    names = {event->EventName()};
    challenge.AddChallenge(std::move(event));
  }
  void ExtractWorldEvents(std::vector<std::unique_ptr<TourWorldEvent>>&,
                          std::list<Symbol>&) override {}
};

class Bands : public FrontEndTest {
 protected:
  Bands() {
    Join("wii_roguitar");
    mOwner.SetSaveState(kSaveStateValid);
    Script("{new DuviProfilePanel card (tabs) (update_battles {note updated})}");
  }

  TourDuviLocal& Found(std::string_view name) {
    return *DuviCreatePanel::CreateDuvi(&mOwner, name);
  }
  DuviMember AddChar(std::string_view name) {
    const auto character = std::make_shared<TourCharLocal>(DataArray::Of({}));
    character->SetCharName(name);
    mOwner.AddNewChar(character);
    return {character->Guid(), String(name)};
  }
  /// Gives the profile a copy of somebody else's band.
  void Meet(std::string_view name, const DuviMember& member) {
    TourDuviLocal band(name);
    band.AddMember(member);
    TheProfileMgr->CacheDuviData(&band);
  }
  static String Column(const ListProvider& list, Symbol slot) {
    String texts;
    for (int row = 0; row < list.NumData(); ++row) texts += list.Text(row, row, slot) + "|";
    return texts;
  }

  Profile& mOwner = *TheProfileMgr->GetProfileFromPad(0);
};

TEST_F(Bands, ABattleIsPlayedUnderItsRulesAgainstTheRivalsShareOfEachSong) {
  TourDuviLocal& band = Found("Ours");
  TheTour->SetDuvi(&band);
  ASSERT_EQ(MetaPerformer::Current(), &band);
  OneBattle source;
  TheTour->CreateBattles(source);
  TourEvent* duel = TheTour->GetChallenge().FindEvent("duel");
  band.SetEvent(duel);
  EXPECT_TRUE(band.GetNoOverdrive() && band.GetDaziBattleIsBrandNew());

  band.SetDaziRivalDuviData("Theirs", 1000, 8);
  for (const char* logo : {"../secret", "their_own_drawing"}) {
    band.SetRivalDuviLogo(logo);
    EXPECT_EQ(band.GetDaziRivalDuviIcon(), DuviData::sDefaultLogo);
  }
  band.SetRivalDuviLogo("flame");
  EXPECT_EQ(band.GetDaziRivalDuviIcon(), "flame");
  Script("{meta_performer complete_song 3 400 0 0 0.0} {meta_performer advance_song 3}");
  EXPECT_EQ(band.GetDaziTargetStartAccumScore(), 500);
  EXPECT_EQ(band.GetDaziTargetEndAccumScore(), 1000);
  Script("{meta_performer complete_song 4 700 0 0 0.0}");
  EXPECT_EQ(std::pair(band.EventResult(), band.EventStars()), std::pair(1100, 7));

  Join("wii_rodrums");
  EXPECT_TRUE(duel->IsEnabled());
  TheTour->SetSharedBattles(1, {}, {});
  EXPECT_FALSE(duel->IsEnabled());

  mOwner.DeleteDuvi(band.Guid());
  EXPECT_EQ(TheTour->GetMode(), Tour::kNoBand);
}

TEST_F(Bands, ASongPaysTheOwnCharacterOfEveryPlayer) {
  Join("wii_rodrums");
  Script("{gamemode set update_leaderboards TRUE} {meta_performer set_song slowneon}");
  for (const int player : {0, 1}) {
    const DuviMember member = AddChar(player == 0 ? "Al" : "Bo");
    TheDuviUserMgr->GetDuviUser(player)->SetChar(mOwner.GetCharFromGuid(member.guid), false);
  }
  gKickAutoplay = true;
  Script("{meta_performer complete_song 3 400 0 0 0.0}");
  gKickAutoplay = false;
  for (const auto& character : mOwner.GetAllChars()) EXPECT_GT(character->Money(), 0);
  EXPECT_EQ(mOwner.GetSongHighScore("slowneon", kTrackNone), 0) << "The game had played the kicks";
}

TEST_F(Bands, AMirrorTakesTheBandAndItsSetAndLeavesACopyWithAMember) {
  TourDuviLocal theirs("Theirs");
  theirs.AddMember(AddChar("Al"));
  OneBattle source;
  TheTour->CreateBattles(source);
  TourEvent& duel = *TheTour->GetChallenge().FindEvent("duel");
  theirs.SetEvent(&duel);
  const NetBlob record = SaveSyncRecord(theirs, Synchronizable::kSyncAll);
  duel.EditRules() = {};

  TheTour->SetRemoteDuvi(nullptr);
  EXPECT_EQ(TheTour->GetMode(), Tour::kUnknownRemoteBand);
  ASSERT_TRUE(LoadSyncRecord(*TheTour->GetDuvi(), record, Synchronizable::kSyncAll));
  TheTour->GetDuvi()->OnSynchronized(Synchronizable::kSyncAll);
  EXPECT_EQ(TheTour->GetMode(), Tour::kRemoteBandSought);
  EXPECT_EQ(Script("{meta_performer song}").Sym(), "slowneon");
  EXPECT_TRUE(TheTour->GetDuvi()->GetNoOverdrive());
  EXPECT_NE(mOwner.GetRemoteDuvi(theirs.Guid()), nullptr);
}

TEST_F(Bands, AnotherMachineHearsOfTheBandOnlyWhatHasBeenApprovedAndSurvivesADamagedRecord) {
  TourDuviLocal theirs("The Rudes");
  theirs.SetMotto("Ha");
  TheTour->SetDuvi(&theirs);
  const NetBlob which = SaveSyncRecord(*TheTour, Synchronizable::kSyncAll);
  const NetBlob unchecked = SaveSyncRecord(theirs, Synchronizable::kSyncAll);
  theirs.SetUnchecked(false, TourSavable::kDirtyName | TourSavable::kDirtyMotto);
  const NetBlob approved = SaveSyncRecord(theirs, Synchronizable::kSyncAll);
  TheTour->SetDuvi(nullptr);

  TheSessionMgr->ClearLeaderNum();
  ASSERT_TRUE(LoadSyncRecord(*TheTour, which, Synchronizable::kSyncAll));
  TheTour->OnSynchronized(Synchronizable::kSyncAll);
  TourDuvi& mirror = *TheTour->GetDuvi();
  ASSERT_TRUE(LoadSyncRecord(mirror, unchecked, Synchronizable::kSyncAll));
  EXPECT_EQ(mirror.DuviName() + "|" + mirror.GetMotto(), "XXX XXXXX|XX");
  ASSERT_TRUE(LoadSyncRecord(mirror, approved, Synchronizable::kSyncAll));
  for (size_t size = 0; size < approved.size(); ++size) {
    const NetBlob cut(approved.begin(), approved.begin() + size);
    EXPECT_FALSE(LoadSyncRecord(mirror, cut, Synchronizable::kSyncAll)) << size;
  }
  EXPECT_EQ(mirror.DuviName() + "|" + mirror.GetMotto(), "The Rudes|Ha");
}

TEST_F(Bands, TheChooserListsCopiesOnlyInANetworkGameAndRowsWithoutABandAnswerNothing) {
  Found("First");
  TheTour->OverrideLastDuviSet(Found("Last").Guid());
  Meet("Theirs", AddChar("Al"));
  DuviProvider& list = *DuviProvider::GetInstance();
  list.Reload();
  EXPECT_EQ(Column(list, "name"), "|First|Last|");
  EXPECT_EQ(list.GetDefaultPos(), 2);
  for (const int row : {-1, 0, 3}) {
    list.SetDefaultDuviPos(row);
    EXPECT_FALSE(list.IsDuviLocal(row));
  }
  EXPECT_EQ(list.GetDefaultPos(), 2);

  Script("{gamemode set local_network FALSE}");
  list.Reload();
  EXPECT_EQ(Column(list, "name"), "||First|Last|Theirs|");
  EXPECT_EQ(list.PresenceRequest(), nullptr) << "An owner without an identity is not asked about";
}

TEST_F(Bands, TheManagementListsSortRenameDeleteAndLeave) {
  const DuviMember al = AddChar("Al");
  Found("beta").AddMember(al);
  Found("Alpha");
  Meet("alpha two", al);
  auto& all = Named<DuviDataProvider>("duvi_data_provider");
  all.Init(0);
  all.SetDuviName(1, "Stolen");
  all.DeleteDuvi(3);
  EXPECT_EQ(Column(all, "name"), "Alpha|alpha two|beta|");
  all.DeleteDuvi(1);
  all.DeleteDuvi(0);
  EXPECT_EQ(Column(all, "name"), "beta|");

  auto& own = Named<DuviQuitProvider>("duvi_quit_provider");
  own.Init(&mOwner, mOwner.GetCharFromGuid(al.guid));
  own.Quit(0);
  EXPECT_EQ(own.NumData() + mOwner.GetDuvi(0)->RosterSize(), 0);

  Meet("Theirs", al);
  auto& members = Named<CharRemoveProvider>("char_remove_provider");
  members.Init(&mOwner, mOwner.FindAllBands().back());
  members.RemoveCharacter(0);
  EXPECT_EQ(members.NumData(), 0);
  all.Init(-1);
  EXPECT_EQ(all.NumData(), 0);
}

TEST_F(Bands, AProposedNameIsNeverBlockedAndIsEmptyWhenThereIsNone) {
  const std::pair<const char*, const char*> kCases[] = {
      {R"(("Deeper" "Tin") ("Moths"))", "Tin Moths"},
      {R"(("Deep") ("Moths"))", ""},
      {R"(("Tin") ())", ""},
      {"", ""},
  };
  for (const auto& [words, name] : kCases) {
    EXPECT_EQ(DuviCreatePanel::RandomName(EngineTest::Data(words)), name) << words;
  }
}

TEST_F(Bands, OnlyTheConfirmedPlayerIsPromotedAndOnlyIntoAFreePlace) {
  TourDuviLocal& band = Found("Ours");
  const DuviMember guest = AddChar("Guest");
  TheDuviUserMgr->GetDuviUser(0)->SetChar(mOwner.GetCharFromGuid(guest.guid), false);
  for (const char* name : {"A", "B", "C", "D"}) band.AddMember(AddChar(name));
  TheTour->SetDuvi(&band);
  auto& card = Named<DuviProfilePanel>("card");
  card.SetDuviData(&band);
  card.GetLineupProvider()->InitFromDuvi(&band, true);
  EXPECT_EQ(Column(*card.GetLineupProvider(), "icon"), "G|||||");
  EXPECT_FALSE(card.CanToggleMemberStatus(0) || card.CanToggleMemberStatus(5));

  card.SetToggleCandidate(1);
  card.ToggleMemberStatus(2);
  card.ToggleMemberStatus(1);
  card.SetToggleCandidate(0);
  card.ToggleMemberStatus(0);
  EXPECT_EQ(Column(*card.GetLineupProvider(), "char_name"), "Guest|B|C|D|");
  EXPECT_TRUE(band.IsMember(guest.guid));
}

TEST_F(Bands, ACharacterStandsInForOnePartAndOneThatIsGoneStaysListed) {
  TourDuviLocal& band = Found("Ours");
  band.SetStandInGuid(kTrackBass, AddChar("bo").guid);
  band.SetStandInGuid(kTrackDrum, VtGuid::Generate());
  AddChar("Cy");
  AddChar("al");
  StandInCharProvider choices;
  EXPECT_EQ(choices.InitFromDuvi(&band, kTrackDrum), 1);
  EXPECT_EQ(Column(choices, "character"), "|No longer here||al|Cy|");

  StandInProvider parts;
  parts.InitFromDuvi(&band);
  EXPECT_EQ(parts.State(3, 3, "normal"), "normal");
  Join("wii_roguitar");
  parts.InitFromDuvi(&band);
  EXPECT_EQ(parts.State(3, 3, "normal"), "disabled");
}

TEST_F(Bands, BattlesShowForTheBandThatAskedAndTheirArtStaysInItsFolder) {
  auto& card = Named<DuviProfilePanel>("card");
  card.SetDuviData(&Found("Ours"));
  BattleHistoryProvider& history = *card.GetBattleHistoryProvider();
  EXPECT_EQ(history.NumData(), 0);
  *history.GetBattlesList().Answer() = {{5, "Duel", 2, false, "../logo", 9},
                                        {6, "Brawl", 0, false, "", 0}};
  history.GetBattlesList().Update(nullptr);
  EXPECT_EQ(Column(history, "score"), "2nd of 9|Unranked|");
  EXPECT_EQ(history.GetBattleIDPos(6), 1);
  EXPECT_FALSE(FileIsPlainName("../logo") || FileIsPlainName("a/b") || FileIsPlainName("a\\b"));

  card.SetDuviData(&Found("Next"));
  EXPECT_TRUE(card.Handle(Message("orbhall_op_complete_msg", true), false).IsUnhandled());
  EXPECT_EQ(history.NumData(), 0);
}

}  // namespace
