#pragma once

// Which gems each player has played. The song data owns a GameGemInfoDB for each difficulty.

#include <deque>
#include <vector>

#include "engine/beatmatch/chart/GameGem.h"

struct GameGemInfo {
  bool played = false;
};

/// One player's state of each gem of a track, in the order of the GameGemList.
class GameGemInfoList {
 public:
  explicit GameGemInfoList(int track) : mTrack(track) {}

  int Track() const { return mTrack; }
  int Size() const { return static_cast<int>(mInfos.size()); }
  bool IsPlayed(int gem) const { return mInfos[gem].played; }
  void SetPlayed(int gem, bool played) { mInfos[gem].played = played; }
  void Reset() { mInfos.assign(mInfos.size(), {}); }

  void AddMultiGem(const MultiGemInfo&) { mInfos.emplace_back(); }
  void CopyList(const GameGemInfoList* other) { mInfos = other->mInfos; }
  void Finalize() { mInfos.shrink_to_fit(); }

 private:
  int mTrack;
  std::vector<GameGemInfo> mInfos;
};

/// One player's lists. Unlike its gems, a duplicated track's states are its own.
class GameGemInfoPlayerDB {
 public:
  void AddTrack(int track) { mLists.emplace_back(track); }
  void CopyTrack(int source);
  void AddMultiGem(const MultiGemInfo& info) { mLists[info.track].AddMultiGem(info); }
  void Finalize();

  GameGemInfoList* GetGemInfoList(int track) { return &mLists[track]; }

 private:
  std::deque<GameGemInfoList> mLists;
};

class GameGemInfoDB {
 public:
  explicit GameGemInfoDB(int numPlayers) : mPlayers(numPlayers) {}

  void AddTrack(int track);
  void CopyTrack(int source);
  void AddMultiGem(const MultiGemInfo& info);
  void Finalize();

  GameGemInfoPlayerDB* GetPlayerDB(int player) { return &mPlayers[player]; }

 private:
  std::vector<GameGemInfoPlayerDB> mPlayers;
};
