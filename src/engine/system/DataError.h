#pragma once

#include <string>
#include <string_view>

class DataArray;

/// Reports a fault in script data, with the file and line of `where` (or, if that is null or has
/// none, of the running command). Fatal, unless a DataErrorTrap is set: so it may return.
void DataFail(const DataArray* where, std::string_view what);

/// Whether this thread's innermost trap has caught an error.
bool DataFailed();

/// While one lives, faults in script data on its thread do not end the program. Like a stream, it
/// fails and stays failed: the faulty read gives zero or an empty text or array, no further command
/// runs, and whoever set the trap checks once. For data from song packs, saves and peers:
///
///     DataErrorTrap trap;
///     SongInfo info = ReadSongInfo(record);
///     if (trap.Failed()) Warn("Skipping a song: %s", trap.Error());
class DataErrorTrap {
 public:
  DataErrorTrap();
  ~DataErrorTrap();
  DataErrorTrap(const DataErrorTrap&) = delete;
  DataErrorTrap& operator=(const DataErrorTrap&) = delete;

  bool Failed() const { return !mError.empty(); }
  /// The first error, as "file:line: what".
  const std::string& Error() const { return mError; }

 private:
  friend void DataFail(const DataArray* where, std::string_view what);

  DataErrorTrap* mOuter = nullptr;
  std::string mError;
};
