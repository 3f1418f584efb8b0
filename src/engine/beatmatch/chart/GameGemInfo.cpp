#include "engine/beatmatch/chart/GameGemInfo.h"

void GameGemInfoPlayerDB::CopyTrack(int source) {
  AddTrack(static_cast<int>(mLists.size()));
  mLists.back().CopyList(&mLists[source]);
}

void GameGemInfoPlayerDB::Finalize() {
  for (GameGemInfoList& list : mLists) list.Finalize();
}

void GameGemInfoDB::AddTrack(int track) {
  for (GameGemInfoPlayerDB& player : mPlayers) player.AddTrack(track);
}

void GameGemInfoDB::CopyTrack(int source) {
  for (GameGemInfoPlayerDB& player : mPlayers) player.CopyTrack(source);
}

void GameGemInfoDB::AddMultiGem(const MultiGemInfo& info) {
  for (GameGemInfoPlayerDB& player : mPlayers) player.AddMultiGem(info);
}

void GameGemInfoDB::Finalize() {
  for (GameGemInfoPlayerDB& player : mPlayers) player.Finalize();
}
