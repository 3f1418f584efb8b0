#pragma once

#include "game/menus/bandprofile/HistoryProviders.h"
#include "game/menus/bandprofile/LineupProvider.h"
#include "game/menus/bandprofile/StandInProviders.h"
#include "game/menus/panels/TabInterfacePanel.h"
#include "game/net/messages/NetMessage.h"

/// Tells the other machines, for a notice, that a character has joined the band or left it.
struct MemberStatusChangeMsg : NetMessage {
  NET_MESSAGE(MemberStatusChangeMsg, memberName, promoted)
  MemberStatusChangeMsg(String name, bool promoted)
      : memberName(std::move(name)), promoted(promoted) {}
  void Dispatch() override;

  String memberName;
  bool promoted = false;
};

/// Shows one band: its lineup, stand-ins, best songs and battles. It also edits a band of this
/// machine's own; for any other, the edits do nothing. Its first tab is the summary, and its fourth
/// holds "battles.lst".
class DuviProfilePanel : public TabInterfacePanel {
 public:
  OBJ_CLASS_NAME("DuviProfilePanel")

  ~DuviProfilePanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Unload() override;

  DuviData* GetDuviData() const { return mBand; }
  void SetDuviData(DuviData* band);
  bool DisplayingTourDuvi() const;

  LineupProvider* GetLineupProvider() { return &mLineup; }
  TopSongsProvider* GetTopSongsProvider() { return &mTopSongs; }
  BattleHistoryProvider* GetBattleHistoryProvider() { return &mBattleHistory; }

  // Members, by their rows in the lineup

  bool CanToggleMemberStatus(int row) const;
  /// The lineup may change while the player is asked, so only this character is then toggled.
  void SetToggleCandidate(int row);
  void ToggleMemberStatus(int row);

  /// Its script gets "update_battles" once the battles and their covers are there.
  void RequestBattleData();
  bool HasBattleData() { return mBattleHistory.GetBattlesList().IsUpdated(); }
  bool HasSelectableBattleData() { return !mBattleHistory.GetBattlesList().GetRowList().empty(); }

 private:
  static constexpr char kSummaryTab[] = "summary";

  TourDuviLocal* OwnBand() const;
  template <auto kSetter, class T>
  void Edit(T value);
  void UpdateTabFocus();
  void CancelBattleRequest();
  DataNode OnBattleAnswer(bool success);

  ObjPtr<DuviData> mBand{this};
  LineupProvider mLineup;
  TopSongsProvider mTopSongs;
  BattleHistoryProvider mBattleHistory{*this};
  // From Enter to Unload.
  std::unique_ptr<StandInProvider> mStandIns;
  std::unique_ptr<StandInCharProvider> mStandInChars;

  VtGuid mToggleCandidate;
  bool mBattleRequestPending = false;
  bool mBattleArtPending = false;

  // For scripts that leave the panel and come back.
  Symbol mDisplayTab = kSummaryTab;
  int mFirstShowingBattleOffset = 0;
  int mLastBattleId = 0;
};
