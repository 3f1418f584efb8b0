#include "support/EngineTest.h"

#include "engine/os/System.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataFile.h"
#include "platform/machine/Clock.h"

using platform::Clock;

EngineTest::EngineTest(std::string_view config) {
  Clock::SetStepped(true);
  SystemInit({.configFile = "",
              .configText = String(config),
              .discFolder = mDisc.Path(),
              .userFolder = mUserFolder.Path(),
              .useDevices = false});
}

EngineTest::~EngineTest() { SystemTerminate(); }

DataNode EngineTest::Script(std::string_view text) {
  const DataArrayPtr script = Data(text);
  DataNode result;
  for (const DataNode& node : script->Nodes()) result = node.Evaluate();
  return result;
}

DataArrayPtr EngineTest::Data(std::string_view text) {
  const DataArrayPtr data = DataReadString(text);
  return data ? data : DataArray::New();
}

void EngineTest::StepMs(double ms) { Clock::Step(std::llround(ms * Clock::kNanosPerMilli)); }

void PrintTo(Symbol symbol, std::ostream* out) { *out << symbol.View(); }

void PrintTo(const DataNode& node, std::ostream* out) {
  StringStream text;
  node.Print(text);
  *out << text.Str();
}
