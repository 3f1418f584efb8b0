#include "backend/Storage.h"

#include <sqlite3.h>

#include <algorithm>
#include <filesystem>
#include <functional>

#include "middleware/base/diagnostics/Log.h"
#include "platform/machine/Storage.h"

namespace Dideze {
namespace {

constexpr char kFileName[] = "/backend.db";

/// The lock keeps a second back end out.
constexpr char kTakeOver[] = R"(
  PRAGMA locking_mode = EXCLUSIVE;
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = FULL;
  BEGIN EXCLUSIVE;
  COMMIT)";

/// A new record gets the largest id.
constexpr char kMakeTable[] = R"(
  CREATE TABLE IF NOT EXISTS record (
    id INTEGER PRIMARY KEY, kind TEXT NOT NULL, key BLOB NOT NULL, value BLOB NOT NULL,
    UNIQUE (kind, key));
  PRAGMA user_version = 1)";

}  // namespace

class Storage::Statement {
 public:
  Statement(sqlite3* database, const char* sql) {
    sqlite3_prepare_v2(database, sql, -1, &mStatement, nullptr);
  }
  ~Statement() { sqlite3_finalize(mStatement); }
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;

  Statement& Bind(const char* text) {
    sqlite3_bind_text(mStatement, ++mNumBound, text, -1, SQLITE_STATIC);
    return *this;
  }
  // SQLite takes a null pointer for no value, even with a length of 0.
  Statement& Bind(const Bytes& bytes) {
    const void* data = bytes.empty() ? "" : static_cast<const void*>(bytes.data());
    sqlite3_bind_blob64(mStatement, ++mNumBound, data, bytes.size(), SQLITE_STATIC);
    return *this;
  }

  /// SQLITE_ROW, SQLITE_DONE or an error.
  int Step() { return sqlite3_step(mStatement); }
  std::string_view Column(int index) {
    const void* data = sqlite3_column_blob(mStatement, index);
    return {static_cast<const char*>(data),
            static_cast<size_t>(sqlite3_column_bytes(mStatement, index))};
  }

 private:
  sqlite3_stmt* mStatement = nullptr;
  int mNumBound = 0;
};

Storage::Storage(const std::string& folder) {
  if (!folder.empty()) Open(folder);
}

Storage::~Storage() {
  Save();
  sqlite3_close_v2(mDatabase);
}

// The file holds the keys to the players' accounts, so nobody else may read it.
void Storage::Open(const std::string& folder) {
  platform::MakeFolders(folder);
  const std::string path = folder + kFileName;
  const bool opened = sqlite3_open(path.c_str(), &mDatabase) == SQLITE_OK;
  using std::filesystem::perms;
  std::error_code error;
  std::filesystem::permissions(path, perms::owner_read | perms::owner_write, error);
  if (!opened || !Run(kTakeOver)) return GiveUp(sqlite3_errmsg(mDatabase));
  if (Ask("PRAGMA quick_check(1)") != "ok") return GiveUp(kDamaged);
  if (Ask("SELECT user_version > 1 FROM pragma_user_version") != "0") {
    return GiveUp("it is of a later version");
  }
  if (!Run(kMakeTable)) GiveUp(sqlite3_errmsg(mDatabase));
}

bool Storage::Run(const char* sql) {
  return sqlite3_exec(mDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK;
}

std::string Storage::Ask(const char* sql) {
  Statement question(mDatabase, sql);
  return question.Step() == SQLITE_ROW ? std::string(question.Column(0)) : "";
}

std::vector<Storage::Bytes> Storage::ReadAll(const char* kind) {
  std::vector<Bytes> records;
  if (!mDatabase) return records;
  Statement query(mDatabase, "SELECT key, value FROM record WHERE kind = ? ORDER BY id");
  query.Bind(kind);
  int result = SQLITE_DONE;
  while ((result = query.Step()) == SQLITE_ROW) {
    Bytes& record = records.emplace_back();
    for (const int column : {0, 1}) {
      const std::string_view part = query.Column(column);
      record.insert(record.end(), part.begin(), part.end());
    }
  }
  if (result == SQLITE_DONE) return records;
  GiveUp(kDamaged);
  return {};
}

bool Storage::Save() {
  if (mChanges.empty()) return !mGivenUp;
  const bool saved = Run("BEGIN") &&
                     std::ranges::all_of(mChanges, std::bind_front(&Storage::Write, this)) &&
                     Run("COMMIT");
  if (saved) {
    mChanges.clear();
    return true;
  }
  mError = sqlite3_errmsg(mDatabase);
  _QLOG(EventLog::Error, "Cannot save: %s", mError.c_str());
  Run("ROLLBACK");
  return false;
}

bool Storage::Write(const Change& change) {
  Statement write(mDatabase, change.value
                                 ? "REPLACE INTO record (kind, key, value) VALUES (?, ?, ?)"
                                 : "DELETE FROM record WHERE kind = ? AND key = ?");
  write.Bind(change.kind).Bind(change.key);
  if (change.value) write.Bind(*change.value);
  return write.Step() == SQLITE_DONE;
}

void Storage::GiveUp(const std::string& why) {
  mError = why;
  mGivenUp = true;
  mChanges.clear();
  sqlite3_close_v2(std::exchange(mDatabase, nullptr));
}

}  // namespace Dideze
