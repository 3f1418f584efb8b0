#pragma once

#include "e2e/harness/AppTest.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/net/support/NetTest.h"

class DuviUser;

/// The whole game, standing on a bare screen of the test's, with the test playing the other
/// machines. The screens "one_screen" and "two_screen" add what they hear to $heard.
class NetGameTest : public AppTest, protected OtherMachines {
 protected:
  NetGameTest();

  static DuviUser& UserAt(int player);
  static String CurrentScreen();
  void Settle();

  /// Plugs in a controller, which the next user holds, and joins with it.
  void JoinWith(Symbol controller);
  /// Admits one player of that machine, who follows the session's screens.
  void Admit(uint32_t machine);
  /// What has been sent since the last call, leaving out the state of users and objects.
  std::vector<String> TakeSentExceptState();

  void LogIn();

 private:
  int mNumJoined = 0;
  std::optional<LocalBackEnd> mBackEnd;
};
