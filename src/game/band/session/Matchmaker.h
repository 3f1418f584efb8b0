#pragma once

#include <optional>

#include "engine/obj/Object.h"
#include "engine/system/Timer.h"

class MatchmakingSettings;
struct JoinResultMsg;

/// Finds an online session for the players here: it describes them, searches again and again with
/// a random pause, and joins the first result. When it finds nothing it may make this machine's
/// session public instead. Owned by SessionMgr; scripts know it as "matchmaker".
class Matchmaker : public Vtn::Object {
 public:
  Matchmaker();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  void Poll();

  /// `hostOnly` only waits to be found, and `searchOnly` never does.
  void FindPlayers(bool hostOnly, bool searchOnly);
  bool IsFinding() const;
  /// Whether the search may yet take the players here into another machine's session.
  bool MayLeave() const;
  void CancelFind();

  void SetChannel(int channel);
  /// Describes the mode and the open places in the session's settings, where this machine may.
  void UpdateMatchmakingSettings();
  void AddCustomSettings(MatchmakingSettings& settings, bool forSearch) const;
  int CurrentModeFilter() const;

 private:
  void StartSearch();
  bool UpdateMode();
  void UpdateUI();

  bool OnFindPlayers(std::optional<bool> hostOnly, std::optional<bool> searchOnly);
  void OnSearchFinished();
  bool OnJoinResult(const JoinResultMsg& msg);

  bool mFinding = false;
  bool mAdvertiseWhenIdle = false;
  Timer mSearchClock;
  float mSearchingIntervalMs = 0;
  std::optional<float> mNextSearchMs;  ///< On the search clock.
  int mChannel = 0;
};
