#include "backend/services/ConfigService.h"
#include "backend/services/EntitiesService.h"
#include "backend/services/ScoresService.h"
#include "engine/os/stream/MemStream.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/online/gateway/EntityUploader.h"
#include "game/online/gateway/UpdateFriendsListJob.h"
#include "game/online/gateway/UploadErrorMgr.h"
#include "game/online/records/LeaderboardResultList.h"
#include "game/online/records/PresenceResultList.h"
#include "game/online/service/ServiceTest.h"
#include "platform/machine/Storage.h"

namespace {

using Gateway = ServiceTest;
using testing::Each;
using testing::ElementsAre;

constexpr uint32_t kAnn = 4;
const VtGuid kBand(1, 2, 3, 0x0A0B0C0D);
const String kBandBytes = " 01000000 02000000 03000000 0d0c0b0a ";
const String kNoID = " 0000000000000000 ";

TEST_F(Gateway, RequestsAreByteExact) {
  LogIn();
  EXPECT_THAT(BackEnd().requests, ElementsAre(Wire("e9 01000000 '((locale eng))'")));

  PlayerResultList players;
  DuviResultList bands;
  PresenceResultList presence;
  OnlineID bob;
  bob.SetName("Bob");
  const std::vector<Friend> friends{{"1", "Bob"}};
  const String both =
      " 02000000 'Bob'" + kNoID + "'" + ThePlatformMgr->GetUsernameFull() + "'" + kNoID;
  RemoteDuviData* profile = nullptr;
  TourDuviLocal& own = NewBand("Us");
  own.SetMotto("Go");
  own.AddMember({kBand, "Kim"});
  String ownGuid;
  for (int i = 0; i < 16; ++i)
    ownGuid += MakeString("%02x", own.Guid().Chunk32(i / 4) >> i % 4 * 8 & 0xFF);

  OrbhallGateway& g = *Orbhall;
  Vtn::Object* to = &mRequester;
  const std::pair<std::function<void()>, String> cases[] = {
      {[&] { g.SubmitPlayerScore("song", kTrackDrum, 3, 0x1234, 0x5678, 0, to); },
       "e7 01000000 04000000 03 'song' 34120000 78560000 04"},
      {[&] { g.SubmitDuviScore("song", 1, 2, 3, kBand, to); },
       "e7 03000000" + kBandBytes + "'song' 01000000 02000000 03000000"},
      {[&] { g.SubmitDuviFans(9, kBand); }, "e7 05000000" + kBandBytes + "09000000"},
      {[&] { g.GetPlayerStatsByID(7, "song", kTrackGuitar, 10, players, to); },
       "e8 01000000 07000000 01 'song' 0a00 0000"},
      {[&] { g.GetPlayerStatsByRanking(1, "song", kTrackBass, 10, players, to); },
       "e8 02000000 02 'song' 01000000 0a000000"},
      {[&] { g.GetPlayerStatsByFriends("song", kTrackVocals, friends, players, to); },
       "e8 03000000" + both + "04 'song'"},
      {[&] { g.GetPlayerStatsByID(7, "career", kTrackNone, 10, players, to); },
       "e8 04000000 07000000 ff 0a00 0000"},
      {[&] { g.GetPlayerStatsByRanking(5, "career", kTrackDrum, 2, players, to); },
       "e8 05000000 03 05000000 06000000"},
      {[&] { g.GetPlayerStatsByFriends("career", kTrackDrum, friends, players, to); },
       "e8 06000000" + both + "03"},
      {[&] { g.GetDuviStatsByID(kBand, "song", 9, bands, to); },
       "e8 07000000" + kBandBytes + "'song' 0900 0000"},
      {[&] { g.GetDuviStatsByRanking(2, "song", 1, bands, to); },
       "e8 08000000 'song' 02000000 02000000"},
      {[&] { g.GetDuviStatsByFriends("song", friends, bands, to); },
       "e8 09000000" + both + "'song'"},
      {[&] { g.GetDuviStatsByID(kBand, "career", 9, bands, to); },
       "e8 0a000000" + kBandBytes + "0900 0000"},
      {[&] { g.GetDuviStatsByRanking(2, "career", 3, bands, to); },
       "e8 0b000000 02000000 04000000"},
      {[&] { g.GetDuviStatsByFriends("career", friends, bands, to); }, "e8 0c000000" + both},
      {[&] { g.GetDuviFansByID(kBand, 9, bands, to); }, "e8 0d000000" + kBandBytes + "0900 0000"},
      {[&] { g.GetDuviFansByRanking(1, 9, bands, to); }, "e8 0e000000 01000000 09000000"},
      {[&] { g.GetDuviFansByFriends(friends, bands, to); }, "e8 0f000000" + both},
      {[&] { g.UpdateDuvi(&own, to, 0, 7); },
       "e6 04000000" + ownGuid + "04000000 'Us' 'Go' 'town' 'buhhescs4'" +
           "00000000 01000000 00000000 00000000 07 01000000" + kBandBytes + "00000000"},
      {[&] { g.VerifyCharName("Kim", to, 0, 3); }, "e6 05000000 'Kim' 03"},
      {[&] { g.VerifyDuviName("Us", to, 0, 7); }, "e6 06000000 'Us' 07"},
      {[&] { g.VerifyDuviMotto("", to, 0, 3); }, "e6 07000000 0100 00 03"},
      {[&] { g.GetDuviProfile(kBand, &profile, to, 0); }, "e6 08000000" + kBandBytes},
      {[&] { g.GetPresenceInfo(std::vector<const OnlineID*>{&bob}, presence, to); },
       "e6 0b000000 01000000 'Bob'" + kNoID},
      {[&] { g.UpdateFriendList(0, friends, to); }, "eb 10000000 04000000 01000000 'Bob'" + kNoID},
  };
  for (const auto& [request, bytes] : cases) {
    BackEnd().requests.clear();
    request();
    RunSeconds(0.5f);
    EXPECT_THAT(BackEnd().requests, ElementsAre(Wire(bytes))) << bytes;
  }
}

TEST_F(Gateway, ABadAnswerFailsItsCallAndNothingElse) {
  LogIn();
  PlayerResultList list;
  const String rows =
      "'B'" + kNoID + "06000000 ff 02000000 10000000 'A'" + kNoID + "05000000 00 01000000 20000000";
  const auto ask = [&](const String& answer) {
    BackEnd().answer = Wire(answer);
    Orbhall->GetPlayerStatsByRanking(1, "song", kTrackDrum, 2, list, &mRequester);
    return AwaitAnswer();
  };
  for (const String& answer : {String(), String("02800000"), "02800000 03000000" + rows,
                               "02800000 ffffffff" + rows, String("02800000 01000000 ffff 41"),
                               "08800000 02000000" + rows, "13800000 02000000" + rows}) {
    EXPECT_EQ(ask(answer), "0 0 -1") << answer;
    EXPECT_TRUE(list.GetRowList().empty());
  }
  EXPECT_EQ(ask("02800000 02000000" + rows), "1 0 -1");
  ASSERT_EQ(list.GetRowList().size(), 2u);
  const LeaderboardResultRow& best = list.GetRowList().front();
  EXPECT_EQ(std::tuple(best.name, best.entry.playerID, best.rank, best.score),
            std::tuple("A", 5u, 1, 32));
}

TEST_F(Gateway, ThePoolRefusesTheTwentyFirstCallAndATimeOutFailsAll) {
  Orbhall->VerifyDuviName("Us", &mRequester, 5, 7);
  Orbhall->SubmitDuviScore("song", 1, 1, 1, kBand, &mRequester);
  EXPECT_THAT(std::exchange(mRequester.answers, {}), ElementsAre("0 1 5", "0 0 0"));

  LogIn();
  BackEnd().silent = true;
  Requester cancelled;
  Orbhall->VerifyDuviName("Us", &cancelled, 0, 7);
  for (int i = 0; i < 20; ++i) Orbhall->VerifyDuviName("Us", &mRequester, 8, 7);
  EXPECT_EQ(AwaitAnswer(), "0 11 8");
  OrbhallGateway::CancelOutstandingCalls(&cancelled);
  EXPECT_EQ(AwaitAnswer(29.5f), "none");
  RunSeconds(1);
  EXPECT_EQ(mRequester.answers, std::vector<String>(19, "0 0 8"));
  EXPECT_TRUE(cancelled.answers.empty());
  EXPECT_EQ(Orbhall->GetState(), OrbhallGateway::kLoggedOut);

  BackEnd().silent = false;
  RunSeconds(7);
  EXPECT_EQ(Orbhall->GetState(), OrbhallGateway::kLoggedOut);
  EXPECT_TRUE(RunUntil([] { return Orbhall->IsConnected(); }, 4));
}

TEST_F(Gateway, ALogoutFailsWhatIsOutstandingAndABlockedLoginWaits) {
  LogIn();
  BackEnd().silent = true;
  Orbhall->VerifyDuviName("Us", &mRequester, 8, 7);
  Script("{server logout}");
  EXPECT_EQ(Orbhall->GetState(), OrbhallGateway::kConnectionLost);
  EXPECT_EQ(AwaitAnswer(3), "0 0 8");

  Script("{orbhall set_login_blocked 1} {platform_mgr connect}");
  RunSeconds(1);
  EXPECT_EQ(Script("{orbhall state}").Int(), 0);
  Script("{orbhall set_login_blocked 0}");
  RunFrames(1);
  EXPECT_EQ(Script("{orbhall state}").Int(), 1);
  EXPECT_TRUE(RunUntil([] { return Orbhall->IsConnected(); }));
}

TEST_F(Gateway, TheServicesScriptRunsButCannotReachFiles) {
  const String path = mUserFolder.PathOf("planted.dta");
  const auto run = [&](const String& script) {
    BackEnd().FindService<Dideze::ConfigService>()->SetScript(script);
    LogIn();
    Script("{server logout}");
    return Script("$configured").Int();
  };
  EXPECT_EQ(run("{set $configured 1}"), 1);
  EXPECT_EQ(run("set $configured 2"), 2);
  EXPECT_TRUE(mWarnings.Take().empty());
  for (const String& script :
       {"{write_file \"" + path + "\" (1)}", String("#include config/duvi.dta"), String("{set")}) {
    EXPECT_EQ(run(script), 2);
    EXPECT_EQ(mWarnings.Take().size(), 1u) << script;
  }
  EXPECT_FALSE(platform::ReadWholeFile(path));
}

TEST_F(Gateway, AScoreStaysMarkedUntilTheServiceHasIt) {
  const auto& scores = *BackEnd().FindService<Dideze::ScoresService>();
  Owner().UpdateSoloScore("slowneon", kTrackBass, kDifficultyHard, 500);
  BackEnd().answer = Bytes();
  LogIn();
  BackEnd().silent = true;
  Owner().UpdateSoloScore("ironweather", kTrackBass, kDifficultyHard, 70);
  ASSERT_TRUE(RunUntil([] { return !Orbhall->IsConnected(); }, 31));
  EXPECT_EQ(scores.Players(2, "slowneon").ScoreOf(kAnn), 0u);

  BackEnd().silent = false;
  BackEnd().answer.reset();
  LogIn();
  EXPECT_EQ(scores.Players(2, "slowneon").ScoreOf(kAnn), 500u);
  EXPECT_EQ(scores.Players(2, "ironweather").ScoreOf(kAnn), 70u);
  EXPECT_EQ(scores.Players(2, scores.kCareer).ScoreOf(kAnn), 570u);

  // A better score overtakes one that is on its way, and nothing is sent twice.
  BackEnd().requests.clear();
  Owner().UpdateSoloScore("slowneon", kTrackBass, kDifficultyHard, 600);
  Owner().UpdateSoloScore("slowneon", kTrackBass, kDifficultyHard, 700);
  RunSeconds(1);
  EXPECT_EQ(scores.Players(2, "slowneon").ScoreOf(kAnn), 700u);
  EXPECT_EQ(BackEnd().requests.size(), 2u);
}

TEST_F(Gateway, FansWonOfflineAreReportedAtTheNextLogin) {
  TourDuviLocal& band = NewBand("Us");
  const auto& reported = BackEnd().FindService<Dideze::ScoresService>()->Fans();
  Script("{gamemode set_mode qp_coop}");
  band.SetAnySong("slowneon");
  int fans = 0;
  for (const int score : {1000, 900}) {
    band.CompleteSong(5, score, 0, 0, 0, false);
    EXPECT_GT(band.Fans(), std::exchange(fans, band.Fans()));
    LogIn();
    EXPECT_EQ(reported.ScoreOf(OrbhallGateway::VtToQKGuid(band.Guid())), fans);
    Script("{server logout}");
  }
}

TEST_F(Gateway, AServiceThatHasForgottenThePlayerIsToldEverythingAgain) {
  TourDuviLocal& band = NewBand("Us");
  const Dideze::QKGuid guid = OrbhallGateway::VtToQKGuid(band.Guid());
  Owner().UpdateSoloScore("slowneon", kTrackBass, kDifficultyHard, 500);
  for (int login = 0; login < 2; ++login) {
    LogIn();
    EXPECT_TRUE(TheProfileMgr->NeedsUpload());
    TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester);
    EXPECT_EQ(AwaitAnswer(), "1 0");
    EXPECT_NE(BackEnd().FindService<Dideze::EntitiesService>()->FindDuvi(guid), nullptr);
    const auto& scores = *BackEnd().FindService<Dideze::ScoresService>();
    EXPECT_EQ(scores.Players(2, "slowneon").ScoreOf(kAnn), 500u);

    RunSeconds(61);
    StartAnotherBackEnd();
  }
}

TEST_F(Gateway, WhatOneServiceHasReachesAnotherThatKnowsThePlayerAndIsSentOnce) {
  LogIn();
  LocalBackEnd other;
  Script("{server logout}");
  Owner().UpdateSoloScore("slowneon", kTrackBass, kDifficultyHard, 500);
  LogIn();
  EXPECT_EQ(other->FindService<Dideze::ScoresService>()->Players(2, "slowneon").ScoreOf(kAnn),
            500u);

  Script("{server logout}");
  TheNet->GetServer()->SetAddress(mBackEnd->Address());
  LogIn();
  const auto& scores = *BackEnd().FindService<Dideze::ScoresService>();
  EXPECT_EQ(scores.Players(2, "slowneon").ScoreOf(kAnn), 500u);

  MemStream saved;
  Owner().Save(saved);
  saved.Seek(0);
  BackEnd().requests.clear();
  Owner().Load(saved);
  Owner().SaveLoadComplete(kSaveStateValid);
  RunSeconds(1);
  EXPECT_TRUE(BackEnd().requests.empty());
}

TEST_F(Gateway, ABandShowsItsOwnPlayersTheirNamesAndItsFounder) {
  Owner().AddNewChar(std::make_shared<TourCharLocal>(DataArray::New().Get()));
  TourCharLocal& character = *Owner().GetAllChars().front();
  character.SetCharName("Kim");
  TourDuviLocal& band = NewBand("Us");
  band.AddMember({character.Guid(), "Kim", true});
  LogIn();
  EXPECT_THAT(band.GetCreationInfo(), testing::HasSubstr("by Ann"));
  TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester);
  ASSERT_EQ(AwaitAnswer(), "1 0");
  EXPECT_FALSE(band.GetRoster().front().nameUnchecked) << "The service has approved it";
}

TEST_F(Gateway, TheServiceLetsNobodySpeakForAnothersBand) {
  TourDuviLocal& band = NewBand("Us");
  const Dideze::QKGuid guid = OrbhallGateway::VtToQKGuid(band.Guid());
  BackEnd().FindService<Dideze::EntitiesService>()->Claim(guid, kAnn + 1);
  LogIn();
  Orbhall->SubmitDuviScore("song", 1, 1, 1, band.Guid(), &mRequester);
  EXPECT_EQ(AwaitAnswer(), "0 0 -1");
  Orbhall->UpdateDuvi(&band, &mRequester, 3, 7);
  EXPECT_EQ(AwaitAnswer(), "0 0 3");
}

TEST_F(Gateway, TheLastThreeProfilesThatArrivedAreCached) {
  LogIn();
  std::vector<VtGuid> guids;
  for (const char* name : {"A", "B", "C", "D"}) guids.push_back(NewBand(name).Guid());
  TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester);
  ASSERT_EQ(AwaitAnswer(), "1 0");

  RemoteDuviData* profile = nullptr;
  const auto fetch = [&](int index) {
    Orbhall->GetDuviProfile(guids[index], &profile, &mRequester, 9);
    const String answer = AwaitAnswer();
    return profile->DuviName() + (answer == "1 0 0" ? " cached" : answer == "1 0 9" ? "" : "?");
  };
  EXPECT_THAT((std::vector{fetch(0), fetch(1), fetch(2), fetch(0)}),
              ElementsAre("A", "B", "C", "A cached"));
  EXPECT_EQ(profile->OwnerName(), "Ann");
  EXPECT_EQ(profile->Hometown(), "town");

  Orbhall->GetDuviProfile(guids[3], &profile, &mRequester, 9);
  OrbhallGateway::CancelOutstandingCalls(&mRequester);
  EXPECT_THAT((std::vector{fetch(3), fetch(2), fetch(0)}), ElementsAre("D", "C cached", "A"));
  RunSeconds(61);
  EXPECT_EQ(fetch(0), "A") << "The band has played on meanwhile";
}

TEST_F(Gateway, FriendsAreSentOnlyWhenTheyHaveChanged) {
  EXPECT_EQ(UpdateFriendsListJob::GetFriendsListToken({{"abcde"}, {"\1"}}),
            0x61626364 ^ 0x65000000 ^ 0x01000000);
  // A job that could not ask the platform must not hold up the next.
  Script("{orbhall user_login 0}");
  Owner().SetUploadFriendsToken(5);
  BackEnd().answer = Wire("10800000 01");
  LogIn();
  EXPECT_EQ(Owner().GetUploadFriendsToken(), 0);
  BackEnd().requests.clear();
  Script("{orbhall user_login 0}");
  RunSeconds(1);
  EXPECT_TRUE(BackEnd().requests.empty());
}

TEST_F(Gateway, AnUploadErrorIsShownOnceInASession) {
  Script("{session reset 0}");
  ASSERT_TRUE(RunUntil([] { return !TheNetSession->Disabled(); }));
  const auto shown = [](int code, const char* name) {
    return TheUploadErrorMgr->ShouldDisplayUploadError(code, name);
  };
  EXPECT_THAT(
      (std::vector{shown(4, "A"), shown(4, "B"), shown(5, "A"), shown(1, "A"), shown(1, "A")}),
      Each(true));
  EXPECT_FALSE(shown(4, "A"));
  TheUploadErrorMgr->Handle(Message("session_ready", 1), false);
  EXPECT_TRUE(shown(4, "A"));
}

}  // namespace
