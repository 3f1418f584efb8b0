#pragma once

#include <vector>

#include "engine/os/user/OnlineID.h"

struct PresenceResultRow {
  OnlineID id;
  String name;
  bool online = false;
};

/// Which of some users are online, as the online service has answered.
class PresenceResultList {
 public:
  const std::vector<PresenceResultRow>& GetRowList() const { return mRows; }
  void SetRows(std::vector<PresenceResultRow> rows) { mRows = std::move(rows); }

 private:
  std::vector<PresenceResultRow> mRows;
};
