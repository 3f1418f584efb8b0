#pragma once

// The lists of what a band has done. Each has one row that says so when there is nothing to show.
// The band's profile panel owns them.

#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/band/profile/SongStatus.h"
#include "game/online/records/DaziLists.h"

class DuviData;
class TexLoadPanel;

class TopSongsProvider : public ListProviderObject {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return mSongs.empty() ? 1 : static_cast<int>(mSongs.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  void InitFromDuvi(const DuviData* band);

 private:
  std::vector<SongStatus> mSongs;
};

/// Has no rows until the online service has answered.
class BattleHistoryProvider : public ListProviderObject {
 public:
  /// The panel's pictures are the battles' covers, by their names.
  explicit BattleHistoryProvider(const TexLoadPanel& panel) : mPanel(panel) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  void InitData(RndDir* dir) override;
  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

  DaziBattlesParticipatedInList& GetBattlesList() { return mBattles; }
  /// 0 for a row that is not there, and for a battle that is not listed.
  int GetBattleID(int row) const;
  int GetBattleIDPos(int id) const;

 private:
  /// Null for a row that is not a battle's.
  const DaziBattlesParticipatedInRow* BattleAt(int row) const;

  const TexLoadPanel& mPanel;
  DaziBattlesParticipatedInList mBattles;
  ObjPtr<RndMat> mArtMat{this};
  ObjPtr<RndMat> mTrimMat{this};
};
