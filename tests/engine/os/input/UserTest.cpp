#include "engine/os/input/InputTest.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/stream/MemStream.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"

using testing::ElementsAre;

namespace {

class TwoUsers : public UserMgr {
 public:
  TwoUsers() { SetTheUserMgr(this); }
  User* GetUser(int num) const override { return num >= 0 && num < 2 ? &mUsers[num] : nullptr; }
  int MaxUsers() const override { return 2; }
  void SwapUsers(int, int) override {}

 private:
  mutable User mUsers[2]{User(0), User(1)};
};

class Users : public InputTest {
 protected:
  Users() { ThePlatformMgr->AddSink(&mHeard); }

  TwoUsers mUsers;
  User& mFirst = *mUsers.GetUser(0);
  User& mSecond = *mUsers.GetUser(1);
};

}  // namespace

TEST_F(Users, TravelInButtonMessagesWhoseCopiesChangeAlone) {
  const ButtonDownMsg original(0, kPadGreen, kActionConfirm, 0);
  ButtonDownMsg copy = original;
  copy.SetAction(kActionOption1);
  copy.SetUserAndNumFromPadNum(1);
  EXPECT_EQ(copy.GetUser(), &mSecond);
  EXPECT_EQ(copy.Action(), kActionOption1);
  EXPECT_EQ(original.GetUser(), &mFirst);
  EXPECT_EQ(original.Action(), kActionConfirm);
  EXPECT_EQ(mUsers.Handle(Message("get_user_from_pad_num", 5), true).GetObj(), nullptr);
}

TEST_F(Users, AreMirroredAsMachineReadyAndNameUntilReset) {
  mFirst.SetMachineID(0x01020304);
  mFirst.SetReady(true);
  mFirst.SetUserName("Jo");
  MemStream stream;
  mFirst.SyncSave(stream, 0);
  EXPECT_THAT(stream.Bytes(), ElementsAre(1, 2, 3, 4, 1, 0, 0, 0, 2, 'J', 'o'));

  stream.Seek(0);
  mSecond.SyncLoad(stream, 0);
  EXPECT_EQ(mSecond.UserName(), "Jo");
  EXPECT_TRUE(mSecond.IsReady() && mSecond.GetOnlineID().IsPresent());

  mSecond.Reset();
  EXPECT_EQ(mSecond.UserName(), "Player 2");
  EXPECT_EQ(mSecond.MachineID(), User::kNoMachine);
  EXPECT_FALSE(mSecond.IsReady());
}

TEST_F(Users, HearOfEachChangeOnThePlatformOnce) {
  EXPECT_TRUE(ThePlatformMgr->IsUserSignedIn(&mFirst));
  EXPECT_EQ(Script("{platform_mgr is_signed_in 1}"), DataNode(1));
  for (int twice = 0; twice < 2; ++twice) {
    ThePlatformMgr->SetSigninMask(0b1);
    ThePlatformMgr->SetConnected(true);
    ThePlatformMgr->SetHomeMenuActive(true);
  }
  EXPECT_EQ(mHeard.Poll(),
            (Lines{"signin_changed 1 254", "connection_status_changed 1", "ui_changed 1"}));
  EXPECT_FALSE(ThePlatformMgr->HasUserSigninChanged(&mFirst));
  EXPECT_TRUE(ThePlatformMgr->HasUserSigninChanged(&mSecond));
}

TEST_F(Users, HearOfAMissingDiscUntilItIsBack) {
  PlatformMgr::Terminate();
  PlatformMgr::Init("sample");
  ThePlatformMgr->AddSink(&mHeard);
  ThePlatformMgr->VerifyDisc();
  EXPECT_EQ(mHeard.Poll(), Lines{"disk_error 1"});

  mDisc.Write("sample", String(300, 'x'));
  for (int pastTheEnd = 0; pastTheEnd < 4; ++pastTheEnd) {
    ThePlatformMgr->VerifyDisc();
    EXPECT_FALSE(ThePlatformMgr->HasDiscError());
  }
}
