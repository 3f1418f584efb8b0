#include "game/net/game/NetGameTest.h"

#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"

namespace {

constexpr char kScreens[] = R"(
  {set $heard ""}
  {foreach $name (one_screen two_screen)
     {new UIScreen $name
        (lock_step_complete ($ready) {set $heard {sprint $heard "lock " $ready ";"}})
        (is_lock_step_ready TRUE)
        (net_component_focus ($user $name) {set $heard {sprint $heard "focus " $name ";"}})
        (net_component_scroll ($user $name $at $first)
           {set $heard {sprint $heard "scroll " $at " " $first ";"}})}}
  {gamemode set_mode qp_coop}
  {ui reset_screen one_screen})";

}  // namespace

NetGameTest::NetGameTest() : OtherMachines(mWarnings) {
  Launch({"--width", "160", "--height", "90"});
  Settle();
  Script(kScreens);
  DataArray* shared = SystemConfig("net", "session", "remote_screens");
  for (const Symbol screen : {"one_screen", "two_screen"}) shared->Insert(shared->Size(), screen);
  Settle();
  InterceptFrames();
}

DuviUser& NetGameTest::UserAt(int player) { return *TheDuviUserMgr->GetDuviUser(player); }

String NetGameTest::CurrentScreen() { return TheUI->CurrentScreen()->Name(); }

void NetGameTest::Settle() {
  EXPECT_TRUE(RunUntil([] { return !TheUI->InTransition() && !TheNetSession->IsBusy(); }));
}

void NetGameTest::JoinWith(Symbol controller) {
  Plug(controller);
  TheSessionMgr->AddLocalUser(&UserAt(mNumJoined++));
  Settle();
  TheGameConfig->AutoAssignMissingSlots();
}

void NetGameTest::Admit(uint32_t machine) {
  /// Lets anybody in, so that the test need not know what the game asks of a joiner.
  struct OpenDoor : NetGameData {
    void Reset() override {}
    int GetNumPlayersAllowed() const override { return kMaxUsers; }
    bool IsRanked() const override { return false; }
    bool IsLocalNetwork() const override { return true; }
    int WinningPlayer() const override { return -1; }
    bool IsLeadingMachine(uint32_t) const override { return false; }
    int LeaderboardID() const override { return 0; }
    int PublicID() const override { return 0; }
    void AuthenticationData(BinStream&, const User*) const override {}
    bool AuthenticateJoin(BinStream&, int&) const override { return true; }
  } door;

  User* const like[] = {&UserAt(0)};
  TheNet->SetGameData(&door);
  Receive(machine, JoinRequestMsg(like, TheNetSession->Settings().ModeID()));
  TheNet->SetGameData(TheGameConfig);
  RunFrames(1);
  TakeSent();
}

std::vector<String> NetGameTest::TakeSentExceptState() {
  std::vector<String> sent = TakeSent();
  std::erase_if(sent, [](const String& line) {
    return line.ends_with("SyncObjMsg") || line.ends_with("ChangePlayerMsg");
  });
  return sent;
}

void NetGameTest::LogIn() {
  mBackEnd.emplace();
  Script("{server login}");
  EXPECT_TRUE(RunUntil([] { return TheNet->IsServerConnected(); }));
}
