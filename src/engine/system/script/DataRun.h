#pragma once

#include "engine/system/data/DataArray.h"

// The interpreter's inner state, shared by the files that implement the language.

/// How deep commands, and walks over arrays, may go into each other.
inline constexpr int kMaxDataRunDepth = 400;
/// How deep arrays may nest in text or in a stream.
inline constexpr int kMaxDataNesting = 100;

/// Why commands are being skipped.
enum class DataFlow : uint8_t { kRunning, kContinue, kBreak, kReturn };

struct DataRunState {
  DataErrorTrap* trap = nullptr;
  /// The innermost running command, which takes the blame for data that has no line of its own.
  const DataArray* command = nullptr;
  int depth = 0;
  DataFlow flow = DataFlow::kRunning;
  bool restricted = false;
  /// What a restricted script may still do, in elements visited and bytes of text made.
  int64_t workLeft = 0;

  bool Failed() const { return trap && trap->Failed(); }
  bool Halted() const { return flow != DataFlow::kRunning || Failed(); }
};

constinit inline thread_local DataRunState gDataRun;

/// Charges a restricted script for work. False, after a script error, when it has none left.
bool DataChargeWork(const DataArray* source, int64_t units);

/// One level of anything that recurses over script data. Converts to false, after a script error,
/// when that goes too deep or a restricted script has used up its work.
class DataDescent {
 public:
  explicit DataDescent(const DataArray* array) {
    if (++gDataRun.depth > kMaxDataRunDepth || gDataRun.restricted) mAllowed = Check(array);
  }
  ~DataDescent() {
    if (--gDataRun.depth == 0) gDataRun.flow = DataFlow::kRunning;
  }
  DataDescent(const DataDescent&) = delete;
  DataDescent& operator=(const DataDescent&) = delete;

  explicit operator bool() const { return mAllowed; }

 private:
  static bool Check(const DataArray* array);

  bool mAllowed = true;
};

/// Whether the node has the form of a list of parameters, or of the declaration of a local.
bool DataOpensWithVariable(const DataNode& node);
/// Evaluates the elements from `first` on, until the script halts, and gives the last value.
DataNode DataRunBody(const DataArray* body, int first);
/// What the script that is being left by "return" will answer.
DataNode& DataReturnValue();

/// "file:line", or as much of that as is known.
String DataLocation(const DataArray* array);
/// "integer", "array"...
const char* DataTypeName(DataType type);

/// Whether a peer or a server wrote the array.
bool DataIsFromOutside(const DataArray* array);
/// Runs in restricted mode a command from outside that was put by for later.
DataNode DataExecuteDeferred(DataArray* command);

/// A function of the language itself, which no object or other function can hide.
DataFunc DataFindBuiltin(Symbol name);
/// The empty symbol for a function that is not registered.
Symbol DataFuncName(DataFunc func);

/// What a faulty read gives under a trap, in place of what it could not: zero, an empty array.
DataNode& DataSpareNode();
DataArray* DataSpareArray();
