#pragma once

#include <memory>

#include "engine/obj/Object.h"
#include "engine/system/VtGuid.h"

class DaziRecordBattleResponse;

/// The result of a profile's last battle, which is saved with it and sent again until the online
/// service has accepted it.
class PendingBattleScore : public Vtn::Object {
 public:
  PendingBattleScore();
  ~PendingBattleScore() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Takes the place of the one before, even if that is on its way.
  void SetNewPendingBattleScore(int battleID, int score, int stars, const VtGuid& band) {
    Take({battleID, score, stars, band, true});
  }
  void Clear() { Take({}); }
  bool IsDirty() const { return mResult.dirty; }
  /// Does nothing while it is on its way.
  void SubmitScoreIfDirty();

  friend BinStream& operator<<(BinStream& out, const PendingBattleScore& pending);
  friend BinStream& operator>>(BinStream& in, PendingBattleScore& pending);

 private:
  struct Result {
    int battleID = 0;
    int score = 0;
    int stars = 0;
    VtGuid band;
    bool dirty = false;
  };

  void Take(const Result& result);
  bool OnOpComplete(bool success);

  Result mResult;
  std::unique_ptr<DaziRecordBattleResponse> mResponse;  ///< Null unless it is on its way.
};
