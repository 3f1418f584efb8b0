#pragma once

// The messages that keep a song's play in step between machines.

#include "game/net/session/LeaderMessage.h"
#include "game/play/scoring/Stats.h"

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

struct RestartGameMsg : LeaderMessage {
  NET_MESSAGE(RestartGameMsg)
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
