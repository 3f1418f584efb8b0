// Variables, conditions and loops.

#include "engine/obj/Object.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

/// An array written in place is copied, so that changing the variable leaves the script alone.
DataNode ValueToStore(const DataArray* call, int index) {
  if (call->Type(index) == kDataArray) return call->Array(index)->Clone();
  return call->Evaluate(index);
}

DataNode Set(DataArray* call) {
  const DataNode value = ValueToStore(call, 2);
  DataAssign(call, 1, value);
  return value;
}

DataNode SetVar(DataArray* call) {
  DataNode& variable = DataVariable(call->ForceSym(1));
  return variable = ValueToStore(call, 2);
}

DataNode Do(DataArray* call) {
  DataVarScope locals;
  int index = 1;
  for (; index < call->Size() && DataOpensWithVariable(call->Node(index)); ++index) {
    const DataArrayPtr local = call->Array(index);
    locals.Set(local->Var(0), local->Size() > 1 ? ValueToStore(local, 1) : DataNode());
  }
  return DataRunBody(call, index);
}

DataNode Cond(DataArray* call) {
  for (int i = 1; i < call->Size(); ++i) {
    if (call->Type(i) != kDataArray) return DataRunBody(call, i);
    const DataArrayPtr branch = call->Array(i);
    if (branch->Bool(0)) return DataRunBody(branch, 1);
  }
  return 0;
}

DataNode Switch(DataArray* call) {
  const DataNode value = call->Evaluate(1);
  for (int i = 2; i < call->Size(); ++i) {
    if (call->Type(i) != kDataArray) return DataRunBody(call, i);
    const DataArrayPtr branch = call->Array(i);
    const DataNode label = branch->Evaluate(0);
    const bool isList = label.Type() == kDataArray;
    if (isList ? label.LiteralArray()->Contains(value) : label == value) {
      return DataRunBody(branch, 1);
    }
  }
  return 0;
}

/// Runs a loop's body once, and says whether the loop goes on.
bool RunIteration(const DataArray* loop, int first) {
  if (gDataRun.Halted() || !DataChargeWork(loop, loop->Size())) return false;
  DataRunBody(loop, first);
  if (gDataRun.flow == DataFlow::kReturn) return false;
  return std::exchange(gDataRun.flow, DataFlow::kRunning) != DataFlow::kBreak;
}

DataNode While(DataArray* call) {
  while (call->Bool(1) && RunIteration(call, 2)) continue;
  return 0;
}

DataNode Foreach(DataArray* call) {
  DataNode& variable = call->Var(1);
  // A copy, so that the body may change the array.
  const DataArrayPtr elements = call->Array(2)->Clone(false);
  const DataVarScope scope(variable);
  for (const DataNode& element : elements->Nodes()) {
    variable = element.Evaluate();
    if (!RunIteration(call, 3)) break;
  }
  return 0;
}

DataNode ForeachInt(DataArray* call) {
  DataNode& variable = call->Var(1);
  const int begin = call->Int(2);
  const int end = call->Int(3);
  const DataVarScope scope(variable);
  for (int i = begin; i < end; ++i) {
    variable = i;
    if (!RunIteration(call, 4)) break;
  }
  return 0;
}

template <DataFlow kFlow>
DataNode Leave(DataArray* call) {
  const DataNode value = DataRunBody(call, 1);
  if (gDataRun.Halted()) return value;
  if (kFlow == DataFlow::kReturn) DataReturnValue() = value;
  gDataRun.flow = kFlow;
  return value;
}

/// {apply target... array} runs the command {target... elements...}.
DataNode Apply(DataArray* call) {
  const DataArrayPtr command = call->Clone(false);
  const DataArrayPtr arguments = call->Array(call->Size() - 1);
  command->Remove(command->Size() - 1);
  command->Remove(0);
  for (const DataNode& argument : arguments->Nodes()) command->Append(argument);
  return command->Execute();
}

/// Evaluates arguments only until one is `kDecisive`, which is then the answer.
template <bool kDecisive>
DataNode ShortCircuit(DataArray* call) {
  for (int i = 1; i < call->Size(); ++i) {
    if (call->Bool(i) == kDecisive) return kDecisive;
  }
  return !kDecisive;
}

}  // namespace

void DataAssign(const DataArray* call, int index, const DataNode& value) {
  if (gDataRun.Halted()) return;
  if (call->Type(index) != kDataProperty) {
    call->Var(index) = value;
  } else if (Vtn::Object* self = DataThis()) {
    self->SetProperty(call->Node(index).LiteralArray(), value);
  } else {
    ScriptError(call, "A property needs an object, and $this is none");
  }
}

void RegisterControlFuncs() {
  DataRegisterBuiltins({
      {"set", Set},
      {"set_var", SetVar},
      {"var", [](DataArray* call) { return DataVariable(call->ForceSym(1)); }},
      {"do", Do},
      {"if", [](DataArray* call) { return call->Bool(1) ? DataRunBody(call, 2) : DataNode(); }},
      {"unless", [](DataArray* call) { return call->Bool(1) ? DataNode() : DataRunBody(call, 2); }},
      {"if_else", [](DataArray* call) { return call->Evaluate(call->Bool(1) ? 2 : 3); }},
      {"cond", Cond},
      {"switch", Switch},
      {"!", [](DataArray* call) { return DataNode(!call->Bool(1)); }},
      {"&&", ShortCircuit<false>},
      {"||", ShortCircuit<true>},
      {"while", While},
      {"foreach", Foreach},
      {"foreach_int", ForeachInt},
      {"break", Leave<DataFlow::kBreak>},
      {"continue", Leave<DataFlow::kContinue>},
      {"return", Leave<DataFlow::kReturn>},
      {"quote", [](DataArray* call) { return call->Node(1); }},
      {"eval", [](DataArray* call) { return call->Evaluate(1).Evaluate(); }},
      {"apply", Apply},
  });
}
