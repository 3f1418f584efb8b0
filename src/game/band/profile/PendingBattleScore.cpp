#include "game/band/profile/PendingBattleScore.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "game/online/records/DaziRecords.h"

namespace {
constexpr int32_t kRevision = 0;
}

PendingBattleScore::PendingBattleScore() = default;

PendingBattleScore::~PendingBattleScore() { Clear(); }

DataNode PendingBattleScore::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PendingBattleScore> kMessages{
      {OrbhallOpCompleteMsg::kType, &PendingBattleScore::OnOpComplete},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void PendingBattleScore::Take(const Result& result) {
  if (mResponse) OrbhallGateway::CancelOutstandingCalls(this);
  mResponse.reset();
  mResult = result;
}

void PendingBattleScore::SubmitScoreIfDirty() {
  if (!mResult.dirty || mResponse || !Orbhall) return;
  mResponse = std::make_unique<DaziRecordBattleResponse>();
  Orbhall->RecordBattleScore(mResult.battleID, mResult.band, mResult.score, mResult.stars,
                             mResponse.get(), this);
}

bool PendingBattleScore::OnOpComplete(bool success) {
  mResult.dirty &= !success;
  mResponse.reset();
  return true;
}

BinStream& operator<<(BinStream& out, const PendingBattleScore& pending) {
  const auto& [battleID, score, stars, band, dirty] = pending.mResult;
  return out << kRevision << battleID << score << stars << band << dirty;
}

BinStream& operator>>(BinStream& in, PendingBattleScore& pending) {
  PendingBattleScore::Result result;
  in.Get<int32_t>();
  in >> result.battleID >> result.score >> result.stars >> result.band >> result.dirty;
  pending.Take(result);
  return in;
}
