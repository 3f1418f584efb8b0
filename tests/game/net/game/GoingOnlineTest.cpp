#include <poll.h>

#include "e2e/harness/AppTest.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/net/Net.h"
#include "support/backend/BackEndProcess.h"

namespace {

using GoingOnlineTest = AppTest;

TEST_F(GoingOnlineTest, TheCommandLineLeadsTheGameToTheBackEndProgram) {
  BackEndProcess backEnd;
  Launch({"--width", "160", "--height", "90", "--server", backEnd.Address(), "--name", "Jörg"});
  EXPECT_TRUE(ThePlatformMgr->IsConnected());
  Script("{server login}");
  // The back end keeps real time, so the frames must not outrun it.
  ASSERT_TRUE(RunUntil([] { return poll(nullptr, 0, 16), TheNet->IsServerConnected(); }));
  EXPECT_EQ(ThePlatformMgr->GetNameForLocalLB(0), "J\xf6rg");
}

}  // namespace
