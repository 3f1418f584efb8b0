#pragma once

#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "middleware/rmc/Codec.h"

struct sqlite3;

namespace Dideze {

/// Keeps the back end's records in a database, each under a kind and a key. Owned by the
/// BackEndServer, which writes what a call has changed in one step before it answers the call.
/// Without a folder it keeps nothing.
class Storage {
 public:
  using Bytes = std::vector<uint8_t>;

  explicit Storage(const std::string& folder);
  ~Storage();
  Storage(const Storage&) = delete;
  Storage& operator=(const Storage&) = delete;

  /// The values in their wire form.
  template <class... Values>
  static Bytes Pack(const Values&... values) {
    Message message;
    AddValues(message, values...);
    const std::span<const uint8_t> payload = message.GetPayload();
    return {payload.begin(), payload.end()};
  }

  /// Both wait for the next Save. A record that is put again goes to the end of its kind.
  void Put(const char* kind, Bytes key, Bytes value) {
    if (mDatabase) mChanges.push_back({kind, std::move(key), std::move(value)});
  }
  void Erase(const char* kind, Bytes key) {
    if (mDatabase) mChanges.push_back({kind, std::move(key), std::nullopt});
  }

  /// Calls `visit` with the fields of each saved record of a kind, those of its key first. A record
  /// that does not have those fields means damage.
  template <class... Fields, class Visitor>
  void ForEach(const char* kind, Visitor visit) {
    for (const Bytes& record : ReadAll(kind)) {
      Message message;
      message.AppendRaw(record.data(), static_cast<uint32_t>(record.size()));
      message.SetToBegining();
      std::tuple<Fields...> fields;
      const bool whole =
          std::apply([&](Fields&... field) { return ExtractValues(message, field...); }, fields);
      if (!whole || message.GetRemaining() != 0) return GiveUp(kDamaged);
      std::apply(visit, fields);
    }
  }

  /// False while there are changes that could not be written. The next Save tries them again, but
  /// a database that could not be opened or read is left as it is.
  bool Save();
  /// Why the last Save failed.
  const std::string& GetError() const { return mError; }

 private:
  struct Change {
    const char* kind;
    Bytes key;
    std::optional<Bytes> value;  ///< None to erase the record.
  };
  class Statement;

  static constexpr char kDamaged[] = "it is damaged";

  void Open(const std::string& folder);
  bool Run(const char* sql);
  /// The first value of the answer; empty for an error.
  std::string Ask(const char* sql);
  std::vector<Bytes> ReadAll(const char* kind);
  bool Write(const Change& change);
  void GiveUp(const std::string& why);

  sqlite3* mDatabase = nullptr;
  std::vector<Change> mChanges;
  std::string mError;
  bool mGivenUp = false;
};

}  // namespace Dideze
