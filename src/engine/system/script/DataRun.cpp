#include "engine/system/script/DataRun.h"

#include "engine/system/Debug.h"

namespace {

constexpr char kNowhere[] = "<program>";

}  // namespace

bool DataChargeWork(const DataArray* source, int64_t units) {
  if (!gDataRun.restricted || (gDataRun.workLeft -= units) >= 0) return true;
  ScriptError(source, "The script does too much work");
  return false;
}

bool DataDescent::Check(const DataArray* array) {
  if (gDataRun.depth <= kMaxDataRunDepth) return DataChargeWork(array, array->Size() + 1);
  ScriptError(array, "Nested more than %d deep", kMaxDataRunDepth);
  return false;
}

String DataLocation(const DataArray* array) {
  if (!array || array->File().Null()) array = gDataRun.command;
  if (!array || array->File().Null()) return kNowhere;
  return array->Line() > 0 ? MakeString("%s:%d", array->File(), array->Line())
                           : String(array->File().View());
}

const char* DataTypeName(DataType type) {
  switch (type) {
    case kDataInt:
      return "integer";
    case kDataFloat:
      return "float";
    case kDataVar:
      return "variable";
    case kDataFunc:
      return "function";
    case kDataObject:
      return "object";
    case kDataSymbol:
      return "symbol";
    case kDataUnhandled:
      return "unhandled";
    case kDataArray:
      return "array";
    case kDataCommand:
      return "command";
    case kDataString:
      return "string";
    case kDataProperty:
      return "property";
    case kDataGlob:
      return "glob";
  }
  return "unknown";
}

void ScriptErrorText(const DataArray* source, std::string_view format,
                     std::initializer_list<FormatArg> args) {
  if (gDataRun.Failed()) return;
  String error = FormatArgs(format, args);
  if (const String place = DataLocation(source); place != kNowhere) error = place + ": " + error;
  if (!gDataRun.trap) Fatal("%s", error);
  gDataRun.trap->mError = std::move(error);
}

DataErrorTrap::DataErrorTrap() : mOuter(std::exchange(gDataRun.trap, this)) {}

DataErrorTrap::~DataErrorTrap() { gDataRun.trap = mOuter; }

DataNode& DataSpareNode() {
  static thread_local DataNode sSpare;
  return sSpare = 0;
}

DataArray* DataSpareArray() {
  static thread_local const DataArrayPtr sSpare = DataArray::New();
  sSpare->Resize(0);
  return sSpare;
}
