#include "engine/system/data/DataRestricted.h"

#include <algorithm>

#include "engine/system/Debug.h"
#include "engine/system/script/DataRun.h"

namespace {

/// Far more than a message and the handlers it sets off need, and a few milliseconds' worth.
constexpr int64_t kWorkAllowance = 1'000'000;

/// Arrays from outside carry this as their file, wherever they are kept or copied to.
Symbol OutsideFile() {
  static const Symbol kFile("<outside>");
  return kFile;
}

void MarkAsOutside(DataArray* array) {
  array->SetFileLine(OutsideFile(), array->Line());
  for (const DataNode& node : array->Nodes()) {
    if (DataArray* inner = node.LiteralArray()) MarkAsOutside(inner);
  }
}

DataArrayPtr MarkedCopy(const DataArray* array) {
  const DataArrayPtr copy = array->Clone();
  MarkAsOutside(copy);
  return copy;
}

template <class Script>
std::optional<DataNode> RunRestricted(Script script) {
  const DataErrorTrap trap;
  const bool wasRestricted = std::exchange(gDataRun.restricted, true);
  if (!wasRestricted) gDataRun.workLeft = kWorkAllowance;
  DataNode result = script();
  gDataRun.restricted = wasRestricted;
  // It has no say in how the script that happened to run it goes on.
  gDataRun.flow = DataFlow::kRunning;

  if (!trap.Failed()) return result;
  Warn("%s", trap.Error());
  return std::nullopt;
}

bool IsPlain(const DataNode& node, int depth);

bool ElementsArePlain(const DataArray* array, int depth) {
  return depth <= kMaxDataNesting && std::ranges::all_of(array->Nodes(), [=](const DataNode& node) {
           return IsPlain(node, depth + 1);
         });
}

bool IsPlain(const DataNode& node, int depth) {
  switch (node.Type()) {
    case kDataInt:
    case kDataFloat:
    case kDataSymbol:
    case kDataString:
      return true;
    case kDataArray:
      return ElementsArePlain(node.LiteralArray(), depth);
    default:
      return false;
  }
}

}  // namespace

bool DataIsPlain(const DataNode& node) { return IsPlain(node, 0); }

bool DataIsPlain(const DataArray* array) { return array && ElementsArePlain(array, 0); }

std::optional<DataNode> DataExecuteRestricted(const DataArray* command) {
  return RunRestricted([=] { return MarkedCopy(command)->Execute(); });
}

std::optional<DataNode> DataExecuteScriptRestricted(const DataArray* script, int first) {
  return RunRestricted([=] { return MarkedCopy(script)->ExecuteScript(first, nullptr); });
}

bool DataIsFromOutside(const DataArray* array) { return array->File() == OutsideFile(); }

DataNode DataExecuteDeferred(DataArray* command) {
  return RunRestricted([=] { return command->Execute(); }).value_or(0);
}

bool DataMayReachSystem(const DataArray* call) {
  if (gDataRun.restricted)
    ScriptError(call, "A restricted script may not reach files or the system");
  return !gDataRun.restricted;
}
