#pragma once

// The messages that keep a song's play, the players' parts and the lists of songs and battles in
// step between machines.

#include <list>

#include "game/net/messages/NetMessage.h"
#include "game/play/scoring/Stats.h"

/// For GameInit.
void RegisterGameMessages();

/// A request that any machine with a player in the session may make, and no stranger.
struct MemberMessage : NetMessage {
  bool IsAllowedFrom(uint32_t machine) const override;
};

/// Something that a player has done. The script object "net_gameplay_delegator" knows the opcodes.
struct PlayerGameplayMsg : NetMessage {
  NET_MESSAGE(PlayerGameplayMsg, AsByte(player), AsByte(opcode), arg1, arg2, arg3)
  PlayerGameplayMsg(int player, int opcode, int arg1 = 0, int arg2 = 0, int arg3 = 0)
      : player(player), opcode(opcode), arg1(arg1), arg2(arg2), arg3(arg3) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  int opcode = 0;
  int arg1 = 0;
  int arg2 = 0;
  int arg3 = 0;
};

struct RestartGameMsg : MemberMessage {
  NET_MESSAGE(RestartGameMsg)
  void Dispatch() override;
};

struct LoadAllCharsMsg : MemberMessage {
  NET_MESSAGE(LoadAllCharsMsg)
  void Dispatch() override;
};

/// A player's statistics at the end of a song.
struct PlayerStatsMsg : NetMessage {
  NET_MESSAGE(PlayerStatsMsg, player, stats.mHitCount, stats.mLongestStreak,
              stats.mNotesHitFraction, stats.mFailedDeploy, stats.mSavedCount, stats.mFillHitCount,
              stats.mStrummedDown, stats.mStrummedUp, stats.mDeployCount, score, stats.mBestSolo)
  PlayerStatsMsg(int player, const Stats& stats, int score)
      : player(player), stats(stats), score(score) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  Stats stats;
  int score = 0;
};

struct SetPlayerTrackTypeMsg : MemberMessage {
  NET_MESSAGE(SetPlayerTrackTypeMsg, player, trackType)
  SetPlayerTrackTypeMsg(int player, Symbol trackType) : player(player), trackType(trackType) {}
  void Dispatch() override;

  int player = 0;
  Symbol trackType;
};

struct SetPlayerDifficultyMsg : MemberMessage {
  NET_MESSAGE(SetPlayerDifficultyMsg, player, difficulty)
  SetPlayerDifficultyMsg(int player, Symbol difficulty) : player(player), difficulty(difficulty) {}
  void Dispatch() override;

  int player = 0;
  Symbol difficulty;
};

struct ReassignPlayerTrackTypeMsg : MemberMessage {
  NET_MESSAGE(ReassignPlayerTrackTypeMsg, player, trackType)
  ReassignPlayerTrackTypeMsg(int player, int trackType) : player(player), trackType(trackType) {}
  void Dispatch() override;

  int player = 0;
  int trackType = 0;
};

struct H2HSetTrackTypesMsg : MemberMessage {
  NET_MESSAGE(H2HSetTrackTypesMsg)
  void Dispatch() override;
};

struct ReadyForSongsMsg : NetMessage {
  NET_MESSAGE(ReadyForSongsMsg)
  void Dispatch() override;
};

/// The songs of one machine, for the leader.
struct LocalSongsMsg : NetMessage {
  NET_MESSAGE(LocalSongsMsg, Packed(ByteCounted(players), songs))
  LocalSongsMsg(const std::vector<int>& players, std::vector<Symbol> songs)
      : players(players.begin(), players.end()), songs(std::move(songs)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<uint8_t> players;
  std::vector<Symbol> songs;
};

/// The songs that all machines have, from the leader.
struct SharedSongsMsg : NetMessage {
  NET_MESSAGE(SharedSongsMsg, PackedUnless(oversized, songs))
  explicit SharedSongsMsg(std::vector<Symbol> songs) : songs(std::move(songs)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<Symbol> songs;
  bool oversized = false;  ///< The band cannot go on without a list, so this ends the session.
};

/// The battles that one machine rules out, for the leader.
struct LocalBattlesMsg : NetMessage {
  NET_MESSAGE(LocalBattlesMsg, players, challengeBattles, worldBattles)
  LocalBattlesMsg(std::vector<int> players, std::list<Symbol> challenge, std::list<Symbol> world)
      : players(std::move(players)),
        challengeBattles(std::move(challenge)),
        worldBattles(std::move(world)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<int> players;
  std::list<Symbol> challengeBattles;
  std::list<Symbol> worldBattles;
};

/// The battles that the leader has disabled for all.
struct SharedBattlesMsg : NetMessage {
  NET_MESSAGE(SharedBattlesMsg, challengeBattles, worldBattles)
  SharedBattlesMsg(std::list<Symbol> challenge, std::list<Symbol> world)
      : challengeBattles(std::move(challenge)), worldBattles(std::move(world)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::list<Symbol> challengeBattles;
  std::list<Symbol> worldBattles;
};
