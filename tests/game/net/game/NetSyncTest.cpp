#include "game/band/session/SessionMgr.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/LockMessages.h"
#include "game/menus/sync/NetSync.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/game/NetGameTest.h"
#include "game/net/session/NetSession.h"

using testing::ElementsAre;

namespace {

template <class Request>
Request To(const char* screen) {
  Request request;
  request.screenName = screen;
  return request;
}

class NetSyncTest : public NetGameTest {
 protected:
  NetSyncTest() {
    JoinWith("wii_roguitar");
    TheNetSync->Enable();
  }

  void AdmitTwoMachines() {
    Admit(kPeer);
    Admit(kOtherPeer);
  }

  static String Heard() { return Script("$heard").Str(); }
};

TEST_F(NetSyncTest, ALocalBandChangesScreensWithoutWaiting) {
  Script("{set $count 0} {ui goto_screen {do {++ $count} two_screen}}");
  Settle();
  EXPECT_EQ(CurrentScreen(), "two_screen");
  EXPECT_EQ(Script("$count"), 1);
  Script("{lock_step_mgr start_lock}");
  EXPECT_EQ(Heard(), "lock 1;");
}

TEST_F(NetSyncTest, TheLeaderHoldsTheNewScreenUntilEveryMachineHasLoadedIt) {
  AdmitTwoMachines();
  LogIn();
  Script("{ui push_screen two_screen}");
  EXPECT_EQ(FindSent<NetPushScreenMsg>().screenName, "two_screen");
  RunFrames(5);
  Receive(kPeer, LocalTransitionCompleteMsg({1, 2, 9}));
  EXPECT_TRUE(IsDropped(kPeer, AllTransitionCompleteMsg()));
  RunFrames(5);
  EXPECT_TRUE(TheNetSync->IsBlockingTransition());
  EXPECT_THAT(TakeSentExceptState(), ElementsAre("70 NetPushScreenMsg", "71 NetPushScreenMsg"));

  Receive(kOtherPeer, LocalTransitionCompleteMsg({2}));
  EXPECT_EQ(CurrentScreen(), "two_screen");
  EXPECT_THAT(TakeSentExceptState(),
              ElementsAre("70 AllTransitionCompleteMsg", "71 AllTransitionCompleteMsg"));
}

TEST_F(NetSyncTest, AFollowerMovesOnlyAtTheLeadersWord) {
  AdmitTwoMachines();
  LogIn();
  TheSessionMgr->SetLeaderNum(1);
  Script("{ui goto_screen two_screen}");
  EXPECT_TRUE(IsDropped(kOtherPeer, To<NetGotoScreenMsg>("two_screen")));
  Receive(kPeer, To<NetPushScreenMsg>("session"));
  EXPECT_EQ(mWarnings.Take("names no screen"), 1);
  Receive(kPeer, To<NetGotoScreenMsg>("band_select_screen"));
  EXPECT_EQ(mWarnings.Take("not the session's"), 1);
  Settle();
  EXPECT_EQ(CurrentScreen(), "one_screen");

  Receive(kPeer, To<NetGotoScreenMsg>("two_screen"));
  RunFrames(5);
  EXPECT_THAT(FindSent<LocalTransitionCompleteMsg>().players, ElementsAre(0));
  EXPECT_EQ(CurrentScreen(), "one_screen");
  Receive(kPeer, AllTransitionCompleteMsg());
  EXPECT_EQ(CurrentScreen(), "two_screen");
}

TEST_F(NetSyncTest, ASynchronisedScreenWaitsWhileTheSessionIsBusy) {
  TheNetSession->SetBusy(true);
  Script("{net_sync sync_screen two_screen 1}");
  RunFrames(3);
  EXPECT_TRUE(TheNetSync->HasDestinationScreen());
  TheNetSession->SetBusy(false);
  RunFrames(1);
  Settle();
  EXPECT_EQ(CurrentScreen(), "two_screen");
  EXPECT_FALSE(TheNetSync->IsForcedTransitionActive());

  Script("{ui pop_screen}");
  Settle();
  EXPECT_EQ(CurrentScreen(), "one_screen");
}

TEST_F(NetSyncTest, HavingLeftTheFlowItSwallowsRequests) {
  Script("{net_sync disable_and_goto two_screen}");
  Settle();
  Script("{ui pop_screen}");
  Settle();
  EXPECT_EQ(CurrentScreen(), "two_screen");
  Script("{net_sync set ui_disabled FALSE} {ui pop_screen}");
  Settle();
  EXPECT_EQ(CurrentScreen(), "one_screen");
}

TEST_F(NetSyncTest, AWidgetsChangeIsOfferedToTheScreenForTheSendersOwnPlayer) {
  AdmitTwoMachines();
  ComponentScrollNetMsg scroll;
  scroll.player = 2;
  scroll.selected = 4;
  scroll.firstShowing = -7;
  EXPECT_TRUE(IsDropped(kPeer, scroll));
  Receive(kOtherPeer, scroll);

  ComponentFocusNetMsg focus;
  focus.componentName = "play.btn";
  EXPECT_TRUE(IsDropped(kPeer, focus)) << "Only the leader acts for nobody in particular";
  TheSessionMgr->SetLeaderNum(1);
  Receive(kPeer, focus);
  TheNetSync->Disable();
  Receive(kPeer, focus);
  EXPECT_EQ(Heard(), "scroll 4 -1;focus play.btn;");
}

TEST_F(NetSyncTest, ALockCompletesOnceWhenAllHaveAnsweredForThemselves) {
  AdmitTwoMachines();
  Script("{lock_step_mgr start_lock}");
  EXPECT_TRUE(IsDropped(kPeer, LockResponseMsg(true, {1, 2})));
  Receive(kPeer, LockResponseMsg(false, {1}));
  EXPECT_EQ(Heard(), "");
  Receive(kOtherPeer, LockResponseMsg(true, {2}));
  Receive(kOtherPeer, LockResponseMsg(true, {2}));
  EXPECT_EQ(Heard(), "lock 0;");
  EXPECT_THAT(TakeSentExceptState(),
              ElementsAre("70 StartLockMsg", "71 StartLockMsg", "70 EndLockMsg", "71 EndLockMsg"));
}

TEST_F(NetSyncTest, OnlyItsStarterEndsALock) {
  AdmitTwoMachines();
  TheSessionMgr->SetLeaderNum(1);
  EXPECT_TRUE(IsDropped(kPeer, StartLockMsg(2)));
  EXPECT_TRUE(IsDropped(kOtherPeer, StartLockMsg(2))) << "It would hold up everybody's input";
  Receive(kPeer, StartLockMsg(1));
  EXPECT_EQ(PayloadOf(FindSent<LockResponseMsg>()), Hex("01 00000001 00000000"));
  EXPECT_TRUE(IsDropped(kOtherPeer, EndLockMsg()));
  EXPECT_EQ(Script("{lock_step_mgr in_lock}"), 1);
  Receive(kPeer, EndLockMsg());
  EXPECT_EQ(Script("{lock_step_mgr in_lock}"), 0);
}

}  // namespace
