#pragma once

// The online service's lists about battles. Whoever asks owns the list, and reads it once the call
// has ended.

#include <vector>

#include "engine/system/DateTime.h"
#include "engine/system/String.h"
#include "engine/system/VtGuid.h"
#include "game/online/gateway/Updatable.h"
#include "game/online/protocols/QKDaziRecords.h"

struct DaziOpenBattleRow {
  using Record = Dideze::QKDaziOpenBattleInfo;
  static DaziOpenBattleRow From(const Record& record);

  int battleID = 0;
  String eventName;
  String displayName;
  bool flag = false;
  String kind;
  String location;
  String coverArt;
};

struct DaziBattlesParticipatedInRow {
  using Record = Dideze::QKDaziBattleParticipatedIn;
  static DaziBattlesParticipatedInRow From(const Record& record);

  int battleID = 0;
  String name;
  int rank = 0;  ///< From 1; 0 for a band that has not been ranked.
  bool flag = false;
  String coverArt;
  int numRanked = 0;
};

/// By default, a row that has not arrived.
struct DaziBattleResultsRow {
  using Record = Dideze::QKDaziBattleRow;
  static DaziBattleResultsRow From(const Record& record);
  static constexpr int kUnknown = -1;

  String bandName;
  int score = kUnknown;
  int stars = 0;
  int rank = kUnknown;
  VtGuid band;
  String text;
};

struct DaziNewsRow {
  using Record = Dideze::QKDaziNewsItem;
  static DaziNewsRow From(const Record& record);

  String text;
  String coverArt;
};

/// Takes the records of an answer, and makes rows of them in the same order.
template <class Row>
class DaziList : public Updatable {
 public:
  /// Where the answer is decoded.
  Dideze::qList<typename Row::Record>* Answer() { return &mAnswer; }

  void Update(Message*) override {
    for (const auto& record : mAnswer) mRows.push_back(Row::From(record));
    mUpdated = true;
  }
  /// Whether an answer has filled it.
  bool IsUpdated() const { return mUpdated; }
  const std::vector<Row>& GetRowList() const { return mRows; }
  void Clear() {
    mAnswer.clear();
    mRows.clear();
    mUpdated = false;
  }

 protected:
  std::vector<Row> mRows;
  bool mUpdated = false;

 private:
  Dideze::qList<typename Row::Record> mAnswer;
};

class DaziOpenBattlesList : public DaziList<DaziOpenBattleRow> {};

/// The battles that a band has played.
class DaziBattlesParticipatedInList : public DaziList<DaziBattlesParticipatedInRow> {};

class DaziBattleResultsList : public DaziList<DaziBattleResultsRow> {
 public:
  friend BinStream& operator<<(BinStream& out, const DaziBattleResultsList& list);
  friend BinStream& operator>>(BinStream& in, DaziBattleResultsList& list);
};

/// A band's news, with what the service wants back so as not to tell it again.
class DaziNewsList : public DaziList<DaziNewsRow> {
 public:
  Dideze::DateTime* AnswerTimestamp() { return &mAnswerTimestamp; }
  Dideze::String* AnswerCookies() { return &mAnswerCookies; }

  void Update(Message* completion) override;
  const DateTime& Timestamp() const { return mTimestamp; }
  const String& Cookies() const { return mCookies; }

 private:
  Dideze::DateTime mAnswerTimestamp;
  Dideze::String mAnswerCookies;
  DateTime mTimestamp;
  String mCookies;
};

BinStream& operator<<(BinStream& out, const DaziBattleResultsRow& row);
BinStream& operator>>(BinStream& in, DaziBattleResultsRow& row);
