#include "game/online/records/DaziLists.h"

#include "engine/os/BinStream.h"
#include "game/online/gateway/OrbhallGateway.h"

DaziOpenBattleRow DaziOpenBattleRow::From(const Record& record) {
  return {static_cast<int>(record.battleID),
          record.eventName.Str(),
          record.displayName.Str(),
          record.reserved,
          record.kind.Str(),
          record.location.Str(),
          record.coverArt.Str()};
}

DaziBattlesParticipatedInRow DaziBattlesParticipatedInRow::From(const Record& record) {
  return {static_cast<int>(record.battleID),
          record.name.Str(),
          static_cast<int>(record.rank),
          record.reserved,
          record.coverArt.Str(),
          static_cast<int>(record.numRanked)};
}

DaziBattleResultsRow DaziBattleResultsRow::From(const Record& record) {
  return {record.bandName.Str(),
          static_cast<int>(record.score),
          static_cast<int>(record.stars),
          static_cast<int>(record.rank),
          OrbhallGateway::QKToVtGuid(record.band),
          record.reserved.Str()};
}

DaziNewsRow DaziNewsRow::From(const Record& record) {
  return {record.text.Str(), record.coverArt.Str()};
}

void DaziNewsList::Update(Message* completion) {
  DaziList::Update(completion);
  mTimestamp = OrbhallGateway::FromServiceDate(mAnswerTimestamp);
  mCookies = mAnswerCookies.Str();
}

BinStream& operator<<(BinStream& out, const DaziBattleResultsRow& row) {
  return out << row.bandName << row.score << row.stars << row.rank << row.band << row.text;
}

BinStream& operator>>(BinStream& in, DaziBattleResultsRow& row) {
  return in >> row.bandName >> row.score >> row.stars >> row.rank >> row.band >> row.text;
}

BinStream& operator<<(BinStream& out, const DaziBattleResultsList& list) {
  return out << list.mRows << list.mUpdated;
}

BinStream& operator>>(BinStream& in, DaziBattleResultsList& list) {
  return in >> list.mRows >> list.mUpdated;
}
