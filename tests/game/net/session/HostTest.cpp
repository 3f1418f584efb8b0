#include "engine/obj/ObjectDir.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/session/SessionTest.h"
#include "game/net/sync/SyncMessages.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class HostTest : public SessionTest {
 protected:
  HostTest() { Host(); }

  void ExpectRefusal(const JoinRequestMsg& request, JoinResponseError error, int custom = -1) {
    mEvents.Take();
    Receive(kPeer, request);
    const auto response = FindSent<JoinResponseMsg>();
    EXPECT_EQ(response.error, error);
    EXPECT_EQ(response.customError, custom);
    EXPECT_THAT(TakeSent(), ElementsAre("70 JoinResponseMsg"));
    EXPECT_THAT(mEvents.Take(), ElementsAre("processed_join_request 0"));
    EXPECT_EQ(TheNetSession->NumPlayers(), 1);
  }

  void StartLoading() {
    TheNetSession->SetAllLocalReadyStatus(true);
    for (const User* user : TheNetSession->GetUserList()) {
      if (!user->IsReady()) Receive(user->MachineID(), Ready(user->UserNum()));
    }
    ASSERT_EQ(mEvents.Take().size(), size_t(TheNetSession->NumPlayers()));
    TakeSent();
  }
};

TEST_F(HostTest, SeatsJoinersAndTellsEverybody) {
  Admit(kOtherPeer);
  Receive(kPeer, JoinRequest(2));

  const auto response = FindSent<JoinResponseMsg>();
  EXPECT_EQ(response.GetNewPlayerID(0), 2);
  EXPECT_EQ(response.GetNewPlayerID(1), 3);
  EXPECT_EQ(Net::GetUser(3)->UserName(), "Guest 1");
  EXPECT_TRUE(TheNetSession->IsPlayerOf(3, kPeer));
  EXPECT_FALSE(TheNetSession->IsLocal());
  EXPECT_THAT(mEvents.Take(), ElementsAre("new_remote_player 2", "new_remote_player 3",
                                          "processed_join_request 1"));
  Frame();
  EXPECT_THAT(TakeSent(), ElementsAre("71 NewPlayerMsg", "71 NewPlayerMsg", "70 JoinResponseMsg",
                                      "70 NewPlayerMsg", "70 NewPlayerMsg", "71 SyncPlayerMsg",
                                      "70 SyncAllMsg", "70 SyncObjMsg"));
}

TEST_F(HostTest, RefusesWithTheReason) {
  ExpectRefusal(JoinRequest(4), kJoinNoRoom);
  mGame.maxPlayers = 8;
  ExpectRefusal(JoinRequest(4), kJoinNoRoom);
  ExpectRefusal(JoinRequest(0), kJoinRefusedByGame);

  JoinRequestMsg request = JoinRequest(2);
  request.joiners[1].record.pop_back();
  ExpectRefusal(request, kJoinRefusedByGame);
  request.modeID = 3;
  ExpectRefusal(request, kJoinModeMismatch);
  request.authentication = {1};
  ExpectRefusal(request, kJoinRefusedByGame, PlainGame::kWrongPassword);
  TheNetSession->SetBusy(true);
  ExpectRefusal(request, kJoinHostBusy);
}

TEST_F(HostTest, AddsAClientsFurtherPlayersWhileThereIsRoom) {
  mGame.maxPlayers = 3;
  Admit(kPeer);
  Receive(kPeer, AddPlayerRequestMsg(User(0)));
  EXPECT_EQ(PayloadOf(FindSent<AddPlayerResponseMsg>()), Hex("01 00000000 00000002"));
  TakeSent();
  Receive(kPeer, AddPlayerRequestMsg(User(3)));
  EXPECT_EQ(PayloadOf(FindSent<AddPlayerResponseMsg>()), Hex("00"));
  EXPECT_THAT(mEvents.Take(), ElementsAre("new_remote_player 2"));
}

TEST_F(HostTest, SendsOnceToEachOtherMachine) {
  Admit(kPeer, 2);
  Admit(kOtherPeer);
  Script("{session send_msg_to_all (cheer 1) 1} {session send_msg 3 (cheer 2) 0}");
  EXPECT_THAT(TakeSent(), ElementsAre("70 DataArrayMsg", "71 DataArrayMsg", "71 DataArrayMsg"));
}

TEST_F(HostTest, StartsAfterTheDelayOnceAllHaveLoadedOrLeft) {
  Admit(kPeer);
  Admit(kOtherPeer);
  StartLoading();
  TheNetSession->DoneLoading();
  Receive(kPeer, FinishedLoadingMsg(kPeer));
  EXPECT_THAT(TakeSent(), ElementsAre("70 FinishedLoadingMsg", "71 FinishedLoadingMsg"));

  TheNetSession->RemoveClient(kOtherPeer);
  EXPECT_EQ(FindSent<StartGameOnTimeMsg>().startTimeMs, DidezeSession::SessionTimeMs() + 500);
  StepMs(400);
  Receive(kPeer, FinishedLoadingMsg(kPeer));
  Frame();
  EXPECT_THAT(TakeSent(), ElementsAre("70 PlayerLeftMsg", "70 StartGameOnTimeMsg"));
  EXPECT_THAT(mEvents.Take(), ElementsAre("remote_player_left 2"));
  StepMs(100);
  Frame();
  mGame.leader = 1;
  Receive(kPeer, EndGameMsg(2, false));
  EXPECT_THAT(mEvents.Take(), ElementsAre("sync_start_game", "game_ended 2"));
  EXPECT_THAT(TakeSent(), testing::Contains("70 EndGameMsg"));
}

TEST_F(HostTest, AChangeNeitherMovesAPlayerNorLeavesHalfOfItself) {
  Admit(kPeer);
  Admit(kOtherPeer);
  ChangePlayerMsg change = Ready(1);
  change.record.pop_back();
  Receive(kPeer, change);
  EXPECT_EQ(mWarnings.Take("damaged"), 1);
  EXPECT_EQ(Net::GetUser(1)->UserName(), "Guest 0");

  Receive(kPeer, Ready(1));
  EXPECT_TRUE(Net::GetUser(1)->IsReady());
  EXPECT_EQ(Net::GetUser(1)->MachineID(), kPeer);
  EXPECT_THAT(TakeSent(), ElementsAre("71 ChangePlayerMsg"));
}

TEST_F(HostTest, DropsWhatTheSenderHasNoRightTo) {
  constexpr uint32_t kStranger = 99;
  Admit(kPeer);
  Admit(kOtherPeer);
  EXPECT_TRUE(IsDropped(kPeer, JoinResponseMsg(kJoinSuccess, 0)));
  EXPECT_TRUE(IsDropped(kPeer, NewPlayerMsg(User(3))));
  EXPECT_TRUE(IsDropped(kPeer, AddPlayerResponseMsg(3, 3)));
  EXPECT_TRUE(IsDropped(kPeer, BeginLoadingMsg()));
  EXPECT_TRUE(IsDropped(kPeer, StartGameOnTimeMsg(1)));
  EXPECT_TRUE(IsDropped(kPeer, FinishedLoadingMsg(kOtherPeer)));
  EXPECT_TRUE(IsDropped(kPeer, EndGameMsg(1, false)));
  for (const int player : {0, 2}) EXPECT_TRUE(IsDropped(kPeer, PlayerLeftMsg(player)));
  for (const int player : {-1, 0, 2, 3, 4}) EXPECT_TRUE(IsDropped(kPeer, Ready(player)));
  EXPECT_TRUE(IsDropped(kStranger, AddPlayerRequestMsg(User(0))));
  EXPECT_TRUE(IsDropped(kStranger, SyncObjMsg(TheNetSession->Settings(), ~0u)));
  EXPECT_TRUE(IsDropped(kStranger, EndGameMsg(1, false)));
  EXPECT_TRUE(IsDropped(kStranger, DataArrayMsg(Data("cheer 1"))));
  EXPECT_THAT(mEvents.Take(), IsEmpty());
  EXPECT_THAT(TakeSent(), IsEmpty());
}

TEST_F(HostTest, SendsOnlyTheListedMessagesAndOnlyForTheLeader) {
  Admit(kPeer);
  Admit(kOtherPeer);
  mGame.leader = 1;
  EventLog choir;
  choir.SetName("choir", ObjectDir::sMainDir);
  Receive(kPeer, DataArrayMsg(Data("choir cheer 5")));
  EXPECT_THAT(choir.Take(), ElementsAre("cheer 5"));

  EXPECT_TRUE(IsDropped(kOtherPeer, DataArrayMsg(Data("choir cheer 5"))));
  for (const char* command : {"choir set_name gone", "choir cheer {session clear}", "choir",
                              "choir cheer $volume", "session cheer", "$volume", ""}) {
    EXPECT_TRUE(IsDropped(kPeer, DataArrayMsg(Data(command)))) << command;
  }
  EXPECT_THAT(choir.Take(), IsEmpty());
}

TEST_F(HostTest, ForgetsAMachineThatHasLeft) {
  Admit(kPeer, 2);
  TheNetSession->RemoveClient(kPeer);
  Receive(kPeer, JoinRequest(1));
  EXPECT_THAT(mEvents.Take(), ElementsAre("remote_player_left 1", "remote_player_left 2"));
  EXPECT_TRUE(TheNetSession->IsLocal());
}

}  // namespace
