#pragma once

#include <optional>

#include "e2e/harness/AppTest.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/net/support/NetTest.h"
#include "game/net/sync/SyncMessages.h"
#include "middleware/support/StationProcess.h"
#include "support/play/Bot.h"

class DuviUser;

enum class Role { kHost, kClient };

inline std::string NameOfRole(const testing::TestParamInfo<Role>& role) {
  return role.param == Role::kHost ? "Host" : "Client";
}

/// The whole game online, on its own screens, with one player. The test plays the other machine,
/// which has all the other players. For a client that is the host, whose station runs in another
/// process and says nothing itself.
class PeerTest : public AppTest, protected OtherMachines, public testing::WithParamInterface<Role> {
 protected:
  /// Where the players can be brought.
  struct Stage {
    const char* screen;
    const char* song = "papersatellites";
    /// The part that both play in a duel; none in a band.
    TrackType duel = kTrackNone;
  };

  PeerTest();
  ~PeerTest() override;

  /// Leaves any session, and takes a new one there. False if it gets stuck on the way.
  [[nodiscard]] bool Reach(const Stage& stage);
  /// Runs frames in which the other machine answers whatever would hold the game up.
  void Play(int frames);
  bool PlayUntil(const std::function<bool()>& done, int maxFrames = 600);

  static bool IsClient() { return GetParam() == Role::kClient; }
  static String Screen();
  static DuviUser& UserAt(int player);
  static SyncObjMsg StateOf(std::string_view tag, std::string_view hex);
  /// The other machine.
  uint32_t Peer() const { return mPeer; }
  std::vector<int> PeersPlayers() const;

 private:
  void StartGame(const char* name);
  bool GoHome();
  bool Gather(TrackType duel);
  bool JoinTheOtherProcess();
  void Introduce(int seat, TrackType part);
  bool Lead(const char* screen);
  bool StartSong();
  void Cooperate();

  std::optional<Dideze::StationProcess> mHost;
  std::optional<LocalBackEnd> mBackEnd;
  std::optional<Bot> mPlayer;
  uint32_t mPeer = kPeer;
  int mFrames = 0;
};
