#include "backend/BackEndServer.h"
#include "backend/services/MatchMakingService.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/server/Server.h"
#include "game/net/server/VeltranoGathering.h"
#include "game/net/session/SessionTest.h"
#include "game/net/support/LocalBackEnd.h"
#include "middleware/support/MiddlewareTest.h"

using Dideze::VeltranoGathering;
using testing::ElementsAre;

namespace {

/// What a machine tells the matchmaking service, and what it makes of the answers.
class SearchTest : public SessionTest {
 protected:
  SearchTest() {
    mGame.localNetwork = false;
    Script("{server login}");
    RunUntil([] { return TheNet->IsServerConnected(); });
    TheNet->GetSearcher()->AddSink(&mEvents);
  }

  const auto& Gatherings() {
    return mBackEnd->FindService<Dideze::MatchMakingService>()->GetEntries();
  }
  const VeltranoGathering& Registered() { return Gatherings().begin()->second.gathering; }

  LocalBackEnd mBackEnd;
};

TEST_F(SearchTest, AHostKeepsItsGatheringTrueUntilTheSessionEnds) {
  TheNetSession->Reset(0, false);
  ASSERT_EQ(mEvents.Take().back(), "session_ready 1");
  ASSERT_EQ(Gatherings().size(), 1u);
  EXPECT_EQ(Registered().maxParticipants, 4);
  EXPECT_FALSE(Registered().isPublic);

  SessionSettings& settings = TheNetSession->Settings();
  settings.SetMode("qp", 3);
  settings.AddCustomSetting(0x10, 5);
  settings.SetPublic(true);
  RunUntil([&] { return Registered().isPublic; });
  Dideze::Message wire;
  Registered().StreamIn(wire);
  EXPECT_EQ(
      BytesOf(*wire.GetBuffer()),
      Hex("72000000 01000000 04000000 04000000 0000 0400 01000000 00000000 00000000 00000000 010000"
          "03000000 00 01 05000000 00000000 00000000 00000000 00000000 00000000 00000000"
          "00000000 00000000 21000000"
          "01000000 04000000 02000000 'qp' 03000000 00 01 10000000 05000000 03 00000000"));

  for (int value = 1; value < 12; ++value) settings.AddCustomSetting(value, value);
  RunUntil([&] { return Registered().customs.back() == 8; });

  TheNetSession->SetAllLocalReadyStatus(true);
  TheNetSession->DoneLoading();
  RunUntil([&] { return Registered().state == 2; });
  TheNetSession->EndGame(0);
  RunUntil([&] { return Registered().state == 6; });
  TheNetSession->Clear();
  RunUntil([&] { return Gatherings().empty(); });
}

TEST_F(SearchTest, WhatChangesWhileASessionIsRegisteredIsNotLost) {
  TheNetSession->Reset(0);
  RunUntil([] { return TheNetSession->IsHost(); });
  TheNetSession->Settings().SetPublic(true);
  RunUntil([&] { return !Gatherings().empty() && Registered().isPublic; });
}

TEST_F(SearchTest, ASessionIsNotReadyIfTheLoginIsLostOrItIsClearedOnTheWay) {
  for (const char* interruption : {"{session clear}", "{server logout}"}) {
    TheNetSession->Reset(0);
    RunUntil([] { return !TheNetSession->Disabled(); });
    Script(interruption);
    RunUntil([] { return !TheNetSession->IsBusy(); });
    EXPECT_THAT(mEvents.Take(), testing::Contains("session_ready 0"));
    EXPECT_EQ(TheNetSession->NumPlayers(), 0);
  }
}

TEST_F(SearchTest, OnlyAWholeSnapshotInAGatheringOfTheGamesIsRead) {
  VeltranoGathering gathering;
  gathering.id = 8;
  gathering.hostID = 9;
  NetBlob snapshot = Hex("00000000 01000000 02000000 'qp' 03000000 01 00 02 00000000");
  gathering.snapshot = Dideze::Buffer(snapshot);
  NetSearchResult result(SessionData{});
  ASSERT_TRUE(result.ReadFrom(&gathering));

  gathering.id = 10;
  for (snapshot.pop_back(); !snapshot.empty(); snapshot.pop_back()) {
    gathering.snapshot = Dideze::Buffer(snapshot);
    EXPECT_FALSE(result.ReadFrom(&gathering));
  }
  const Dideze::Gathering plain;
  EXPECT_FALSE(result.ReadFrom(&plain));
  EXPECT_FALSE(result.ReadFrom(nullptr));
  EXPECT_EQ(result.Data(), (SessionData{8, 9}));
  EXPECT_EQ(result.NumOpenSlots(), 2);
  EXPECT_EQ(result.Handle(Message("get_mode_name"), true).Sym(), "qp");
}

TEST_F(SearchTest, TheFullestSessionComesFirst) {
  SessionSearcher& searcher = *TheNet->GetSearcher();
  searcher.StartSearching(0, {1, false, SearchSettings::kOrdinary});
  for (const int slots : {3, 1}) {
    mGame.maxPlayers = slots;
    searcher.UpdateSearchList(NetSearchResult::New());
  }
  RunUntil([&] { return !searcher.IsSearching(); });
  EXPECT_THAT(mEvents.Take(), ElementsAre("search_finished"));
  EXPECT_EQ(searcher.GetNextResult()->NumOpenSlots(), 1);
  EXPECT_EQ(searcher.GetNextResult()->NumOpenSlots(), 3);
  EXPECT_FALSE(Script("{net get_next_result}").GetObj());
}

}  // namespace
