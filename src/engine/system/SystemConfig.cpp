#include "engine/system/SystemConfig.h"

#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataMacro.h"

namespace {

constinit DataArrayPtr sConfig;

void DefineMacrosFromOptions() {
  for (const String& definition : OptionStrs("define")) {
    const size_t equals = definition.find('=');
    const DataArrayPtr value =
        DataReadString(equals == String::npos ? "1" : definition.substr(equals + 1));
    if (!value) Fatal("Cannot define %s", definition);
    DataSetMacro(definition.substr(0, equals), value);
  }
}

}  // namespace

void SystemConfigInit(std::string_view path) {
  DefineMacrosFromOptions();
  const String file = OptionStr("config", path);
  sConfig = DataReadFile(file);
  if (!sConfig) Fatal("The configuration %s does not load", file);
}

void SystemConfigInitFromText(std::string_view text) {
  DefineMacrosFromOptions();
  sConfig = DataReadString(text);
  if (!sConfig) Fatal("The configuration does not load");
}

void SystemConfigTerminate() { sConfig = nullptr; }

DataArray* SystemConfigAt(std::initializer_list<Symbol> keys, bool required) {
  if (!sConfig && required) Fatal("The configuration has not been read");
  DataArray* array = sConfig;
  for (const Symbol key : keys) {
    if (array) array = array->FindArray(key, required);
  }
  return array;
}
