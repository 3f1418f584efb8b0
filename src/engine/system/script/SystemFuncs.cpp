// Reports, configuration, options and files.

#include "engine/os/file/File.h"
#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/Timer.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataMacro.h"
#include "engine/system/data/DataRestricted.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

DataNode Print(DataArray* call) {
  Log("%s\n", DataJoinText(call, 1));
  return 0;
}

DataNode WarnAtCall(DataArray* call) {
  Warn("%s: %s", DataLocation(call), DataJoinText(call, 1));
  return 0;
}

DataNode Fail(DataArray* call) {
  ScriptError(call, "%s", DataJoinText(call, 1));
  return 0;
}

DataNode Assert(DataArray* call) {
  if (!call->Bool(1)) ScriptError(call, "Assertion failed. %s", DataJoinText(call, 2));
  return 0;
}

/// The program's own data, or for a script from outside a copy that it cannot spoil.
DataNode Share(const DataArray* call, const DataArrayPtr& data) {
  return data && DataIsFromOutside(call) ? data->Clone() : data;
}

DataNode Config(DataArray* call) {
  return Share(call, DataFollowKeys(SystemConfig(), call, 1, true));
}

DataNode OptionIsOn(DataArray* call) { return OptionBool(call->Str(1)); }

DataNode OptionText(DataArray* call) {
  const String name = call->Str(1);
  return OptionStr(name, call->Size() > 2 ? call->Str(2) : "");
}

DataNode FileExists(DataArray* call) { return FileGetStat(call->Str(1)).has_value(); }

DataNode ReadFile(DataArray* call) { return DataReadFile(call->Str(1)); }

DataNode WriteFile(DataArray* call) {
  const String path = call->Str(1);
  const DataArrayPtr data = call->Array(2);
  return !gDataRun.Halted() && DataWriteFile(path, data);
}

DataNode Run(DataArray* call) {
  const String path = call->Str(1);
  if (const DataArrayPtr script = DataReadFile(path)) return script->ExecuteScript(0, DataThis());
  ScriptError(call, "Cannot run %s", path);
  return 0;
}

template <DataFunc kFunc>
DataNode Unrestricted(DataArray* call) {
  return DataMayReachSystem(call) ? kFunc(call) : DataNode();
}

}  // namespace

void RegisterSystemFuncs() {
  DataRegisterBuiltins({
      {"print", Print},
      {"warn", WarnAtCall},
      {"fail", Fail},
      {"assert", Assert},

      {"system_config", Config},
      {"macro", [](DataArray* call) { return Share(call, DataGetMacro(call->ForceSym(1))); }},
      {"system_ms", [](DataArray*) { return DataNode(SystemMs()); }},

      {"option_bool", Unrestricted<OptionIsOn>},
      {"option_str", Unrestricted<OptionText>},
      {"file_exists", Unrestricted<FileExists>},
      {"read_file", Unrestricted<ReadFile>},
      {"write_file", Unrestricted<WriteFile>},
      {"run", Unrestricted<Run>},
  });
}
