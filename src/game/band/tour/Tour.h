#pragma once

#include <map>

#include "engine/obj/ObjPtr.h"
#include "engine/system/Timer.h"
#include "engine/system/VtGuid.h"
#include "game/band/tour/TourWorld.h"
#include "game/net/sync/Synchronizable.h"

class RemoteDuviData;
class TourDuvi;
class TourDuviLocal;
class TourDuviRemote;

/// Hands the tour the battles that it has fetched, and lists their names.
class TourBattleSource {
 public:
  virtual ~TourBattleSource() = default;
  virtual void ExtractChallengeEvents(TourChallenge& challenge, std::list<Symbol>& names) = 0;
  virtual void ExtractWorldEvents(std::vector<std::unique_ptr<TourWorldEvent>>& events,
                                  std::list<Symbol>& names) = 0;
};

/// The band that is out playing, if any, and the events that are open to it. In a session that is
/// the leader's band, and every other machine plays with its mirror. The front end's root panel
/// owns the tour, and scripts know it as "tour".
class Tour : public Synchronizable, public virtual Vtn::Object {
 public:
  /// The numbers of GetMode.
  enum Mode : int {
    kNoBand = -1,
    kLocalBand = 0,
    kUnknownRemoteBand = 1,  ///< Whichever band the players come to join.
    kLocalBandOnline = 2,
    kRemoteBandOnline = 3,
    kRemoteBandSought = 4,  ///< The players have yet to join its owner's session.
  };

  /// Becomes TheTour.
  Tour(const DataArray* config, const SongMgr& songs);
  ~Tour() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Only which band is out. What is known of it comes from the band itself.
  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  bool HasSyncPermission() const override;
  void OnSynchronized(uint32_t mask) override;

  TourWorld& GetWorld() { return mWorld; }
  TourChallenge& GetChallenge() { return mChallenge; }

  // The band that is out playing. While there is one, it is the current performer.

  TourDuvi* GetDuvi() const { return mBand; }
  /// It starts with an empty set. Null sends it home.
  void SetDuvi(TourDuvi* band);
  /// Plays with a mirror of another machine's band. Null stands for one that is not known yet.
  void SetRemoteDuvi(const RemoteDuviData* copy);
  Mode GetMode() const;

  /// The band that is out, or else the last that was; null before the first.
  VtGuid GetLastDuviSet() const;
  void OverrideLastDuviSet(const VtGuid& band) { mLastBand = band; }

  // The profile's band under whose name the players go out. The choice is saved with it.

  /// Null when they play under none.
  static TourDuviLocal* ChosenDuvi();
  void ChooseDuvi(const TourDuviLocal* band);

  // Battles

  /// Whether they are to be fetched again: when somebody has said so, and once a day.
  bool DirtyBattles() const;
  void SetDirtyBattles(bool dirty);
  /// Replaces them, and tells the session's leader which ones this machine has.
  void CreateBattles(TourBattleSource& loader);

  /// The leader notes which battles a player has, and disables for all those that anybody lacks.
  void SetSharedBattles(int player, const std::list<Symbol>& challenge,
                        const std::list<Symbol>& world);
  void ClearUserSharedBattles(int player) { mPlayerBattles.erase(player); }
  void ForgetSharedBattles() { mPlayerBattles.clear(); }
  bool HasEverybodysBattles() const;
  void SendSharedBattles();
  /// Takes the leader's lists of those to disable.
  void SyncSharedBattles(const std::list<Symbol>& challenge, const std::list<Symbol>& world);

 private:
  struct BattleNames {
    std::list<Symbol> challenge;
    std::list<Symbol> world;
  };

  std::list<Symbol> UnsharedBattles(std::list<Symbol> BattleNames::*kind) const;

  TourWorld mWorld;
  TourChallenge mChallenge;

  std::unique_ptr<TourDuviRemote> mRemoteBand;
  ObjPtr<TourDuvi> mBand{this};
  VtGuid mLeadersBand;  ///< As last heard from the leader's machine; null for none.
  VtGuid mLastBand;

  bool mBattlesStale = true;
  int64_t mBattlesFetchedMs = 0;
  std::map<int, BattleNames> mPlayerBattles;  ///< By user number.
};

/// Null while there is no front end.
extern Tour* TheTour;

// For code that also runs without a front end, when no band is out.

inline TourDuvi* TourBand() { return TheTour ? TheTour->GetDuvi() : nullptr; }
inline Tour::Mode TourMode() { return TheTour ? TheTour->GetMode() : Tour::kNoBand; }
