#pragma once

#include <vector>

#include "engine/os/user/OnlineID.h"
#include "game/online/gateway/Updatable.h"
#include "game/online/protocols/QKEntityRecords.h"

struct PresenceResultRow {
  OnlineID id;
  String name;
  bool online = false;
};

/// Which of some users are online, as the online service has answered. Whoever asks owns it.
class PresenceResultList : public Updatable {
 public:
  /// Where the answer is decoded.
  Dideze::qList<Dideze::QKPresenceInfo>* Answer() { return &mAnswer; }

  void Update(Message*) override {
    for (auto record = mAnswer.rbegin(); record != mAnswer.rend(); ++record) {
      PresenceResultRow& row = mRows.emplace_back();
      row.name = record->m_oPlatformGuid.m_strName.Str();
      row.id.SetName(row.name);
      row.online = record->m_bOnline;
    }
  }
  const std::vector<PresenceResultRow>& GetRowList() const { return mRows; }
  void Clear() {
    mAnswer.clear();
    mRows.clear();
  }

 private:
  Dideze::qList<Dideze::QKPresenceInfo> mAnswer;
  std::vector<PresenceResultRow> mRows;
};
