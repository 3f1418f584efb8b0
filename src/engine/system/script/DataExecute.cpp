// Running commands and scripts.

#include "engine/obj/Object.h"
#include "engine/system/Debug.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/script/DataRun.h"

namespace {

[[gnu::cold]] DataNode ReportNoReceiver(const DataArray* command) {
  if (gDataRun.Halted()) return 0;
  StringStream head;
  head << command->Node(0);
  Warn("%s: %s is neither a function nor an object", DataLocation(command), head.Str());
  return 0;
}

DataNode Dispatch(DataArray* command) {
  const DataNode head = command->Evaluate(0);
  const Symbol name = head.Type() == kDataSymbol ? head.Sym() : Symbol();
  if (const DataFunc builtin = DataFindBuiltin(name)) return builtin(command);
  if (Vtn::Object* object = head.GetObj()) return object->Handle(command, true);
  if (const DataFunc func = name.Null() ? head.LiteralFunc() : DataFindFunc(name)) {
    return func(command);
  }
  return ReportNoReceiver(command);
}

}  // namespace

DataNode DataArray::Execute() {
  if (gDataRun.Halted()) return 0;
  if (!gDataRun.restricted && DataIsFromOutside(this)) return DataExecuteDeferred(this);
  const DataDescent descent(this);
  if (!descent) return 0;

  // The command may delete the object or replace the definition that holds it.
  const DataArrayPtr keepAlive = this;
  const DataArray* caller = std::exchange(gDataRun.command, mFile.Null() ? gDataRun.command : this);
  DataNode result = Dispatch(this);
  gDataRun.command = caller;
  if (gDataRun.restricted) DataChargeWork(this, std::ssize(result.LiteralText()));
  return result;
}

DataNode DataArray::ExecuteScript(int first, Vtn::Object* self, const DataArray* args,
                                  int firstArg) {
  const DataDescent descent(this);
  if (!descent) return 0;
  const DataArrayPtr keepAlive = this;

  // Arguments belong to the caller, so they are evaluated before $this changes. They may delete
  // `self`, which is why it waits in a value.
  const DataNode selfValue = self;
  DataVarScope parameters;
  if (first < Size() && DataOpensWithVariable(Node(first))) {
    parameters.Bind(Array(first++), args, firstArg);
  }
  if (gDataRun.Halted()) return 0;
  const DataThisScope thisScope(selfValue.GetObj());

  DataNode result = DataRunBody(this, first);
  const bool returned = std::exchange(gDataRun.flow, DataFlow::kRunning) == DataFlow::kReturn;
  return returned ? std::exchange(DataReturnValue(), 0) : result;
}

bool DataOpensWithVariable(const DataNode& node) {
  if (node.Type() != kDataArray) return false;
  const DataArray* array = node.LiteralArray();
  return array->Size() > 0 && array->Type(0) == kDataVar;
}

DataNode DataRunBody(const DataArray* body, int first) {
  DataNode result;
  for (int i = first; i < body->Size() && !gDataRun.Halted(); ++i) result = body->Evaluate(i);
  return result;
}

DataNode& DataReturnValue() {
  static DataNode& sValue = DataVariable("<returned>");
  return sValue;
}
