#pragma once

#include <optional>

#include "game/band/tour/Tour.h"
#include "game/online/records/DaziLists.h"
#include "game/online/records/DaziRecords.h"

/// Turns the online service's open battles into events of the tour, whenever the tour says that its
/// own are stale. Scripts know it as "dazi_challenge_loader", and drive it with "check_load".
class DaziChallengeLoader : public Vtn::Object, public TourBattleSource {
 public:
  /// The wait after a load that failed.
  static constexpr int64_t kChallengeLoaderRetryMs = 60'000;

  static void Init();
  static void Terminate();

  ~DaziChallengeLoader() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Starts a load when one is due, and hands a finished one to the tour.
  void CheckLoad();
  /// Whether events are ready that the tour has not taken.
  bool IsLoaded() const { return mLoaded; }
  /// Whether the tour has the battles that are open, as far as is known.
  bool IsUpToDate() const;
  bool IsWaitingToRetry() const { return mFailedMs.has_value(); }

  void ExtractChallengeEvents(TourChallenge& challenge, std::list<Symbol>& names) override;
  void ExtractWorldEvents(std::vector<std::unique_ptr<TourWorldEvent>>& events,
                          std::list<Symbol>& names) override;

 private:
  enum class State { kAwaitingBattles, kAwaitingDetails, kIdle };

  /// Either event may be missing.
  struct OpenBattleRecord {
    int battleID = 0;
    std::unique_ptr<TourChallengeEvent> challengeEvent;
    std::unique_ptr<TourWorldEvent> worldEvent;
  };

  void StartLoading();
  bool OnOpComplete(bool success);
  void AddRecord(const DaziOpenBattleRow& battle);
  void TakeDetails(TourEvent* event) const;
  void FetchDetails(size_t record);
  void Reset();

  State mState = State::kIdle;
  bool mLoaded = false;
  bool mReloadRequested = false;
  std::optional<int64_t> mFailedMs;  ///< By SystemMs.

  DaziOpenBattlesList mOpenBattles;
  DaziBattleDetails mDetails;
  std::vector<OpenBattleRecord> mRecords;
  size_t mCurrentRecord = 0;
};

extern DaziChallengeLoader* TheDaziChallengeLoader;
