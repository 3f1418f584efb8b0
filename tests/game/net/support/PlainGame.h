#pragma once

#include <array>

#include "engine/os/BinStream.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/session/NetSession.h"

/// The least game that a session can serve: four bare users and a password. It runs the network
/// layer while it lives.
class PlainGame : public UserMgr, public NetGameData {
 public:
  static constexpr uint8_t kPassword = 42;
  static constexpr int kWrongPassword = 7;

  PlainGame() {
    for (int seat = 0; seat < MaxUsers(); ++seat) mUsers[seat] = std::make_unique<User>(seat);
    SetTheUserMgr(this);
    Net::Init();
    TheNet->SetGameData(this);
  }
  ~PlainGame() override { Net::Terminate(); }

  User* GetUser(int seat) const override {
    return seat >= 0 && seat < MaxUsers() ? mUsers[seat].get() : nullptr;
  }
  int MaxUsers() const override { return static_cast<int>(mUsers.size()); }
  void SwapUsers(int a, int b) override {
    std::swap(mUsers[a], mUsers[b]);
    mUsers[a]->SetUserNum(a);
    mUsers[b]->SetUserNum(b);
  }

  void Reset() override {}
  int GetNumPlayersAllowed() const override { return maxPlayers; }
  bool IsRanked() const override { return false; }
  bool IsLocalNetwork() const override { return localNetwork; }
  int WinningPlayer() const override { return -1; }
  bool IsLeadingMachine(uint32_t machine) const override {
    return TheNetSession->IsPlayerOf(leader, machine);
  }
  int LeaderboardID() const override { return 0; }
  int PublicID() const override { return 0; }
  void AuthenticationData(BinStream& out, const User*) const override { out << kPassword; }
  bool AuthenticateJoin(BinStream& in, int& reason) const override {
    if (in.Get<uint8_t>() == kPassword) return true;
    reason = kWrongPassword;
    return false;
  }

  int leader = 0;
  int maxPlayers = 4;
  bool localNetwork = true;

 private:
  std::array<std::unique_ptr<User>, 4> mUsers;
};
