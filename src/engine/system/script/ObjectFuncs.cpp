// Functions and objects that scripts define.

#include "engine/obj/ObjectDir.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

/// What {func name ($parameter...) command...} makes: an object in the main directory that takes
/// every message as a call. It runs with its caller's $this.
class DataFuncObj : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("DataFuncObj")

  void Define(DataArray* definition) { mDefinition = definition; }

  DataNode Handle(DataArray* call, bool) override {
    return mDefinition->ExecuteScript(2, DataThis(), call, 1);
  }

 private:
  DataArrayPtr mDefinition;
};

/// Code keeps plain pointers to objects that it owns, and trusts the classes that it names.
bool MayMakeOrDelete(const DataArray* call) {
  if (DataIsFromOutside(call)) {
    ScriptError(call, "A script from outside may not make or delete objects");
  }
  if (!ObjectDir::sMainDir) ScriptError(call, "There is no directory for objects yet");
  return !gDataRun.Halted();
}

bool CheckNameIsFree(const DataArray* call, Symbol name, ObjectDir* dir) {
  if (DataFindBuiltin(name) || dir->FindObject(name.View(), false)) {
    ScriptError(call, "The name %s is taken", name);
  }
  return !gDataRun.Halted();
}

DataNode Func(DataArray* call) {
  const Symbol name = call->ForceSym(1);
  if (name.Null()) ScriptError(call, "A function needs a name");
  if (!MayMakeOrDelete(call)) return 0;
  ObjectDir* dir = ObjectDir::sMainDir;
  auto* func = dynamic_cast<DataFuncObj*>(dir->FindObject(name.View(), false));
  if (!func) {
    if (!CheckNameIsFree(call, name, dir)) return 0;
    func = new DataFuncObj;
    func->SetName(name.View(), dir);
  }
  func->Define(call);
  return func;
}

DataArrayPtr MakeTypeDef(Symbol name, const DataArray* call, int firstEntry) {
  const DataArrayPtr def = DataArray::Of({name});
  def->SetFileLine(call->File(), call->Line());
  for (const DataNode& entry : call->Nodes(firstEntry)) def->Append(entry);
  return def;
}

DataNode New(DataArray* call) {
  const Symbol className = call->ForceSym(1);
  const bool named = call->Size() > 2 && call->Type(2) != kDataArray;
  Symbol name = named ? call->ForceSym(2) : Symbol();
  if (!Vtn::Object::IsRegistered(className)) ScriptError(call, "There is no class %s", className);
  if (!MayMakeOrDelete(call)) return 0;
  if (!name.Null() && !CheckNameIsFree(call, name, DataDir())) return 0;

  // Its directory owns it, so even an object that the script leaves unnamed needs a name.
  Vtn::Object* object = Vtn::Object::NewObject(className).release();
  const DataNode result = object;
  object->SetName(name.Null() ? MakeString("%s#%d", className, object->Serial()) : name.Str(),
                  DataDir());
  const int firstEntry = named ? 3 : 2;
  if (firstEntry < call->Size()) {
    object->SetTypeDef(MakeTypeDef(name.Null() ? className : name, call, firstEntry));
  }
  return result;
}

DataNode Delete(DataArray* call) {
  const Vtn::Object* object = call->GetObj(1);
  if (MayMakeOrDelete(call)) delete object;
  return 0;
}

DataNode Exists(DataArray* call) {
  const DataNode target = call->Evaluate(1);
  return target.GetObj() || (target.Type() == kDataSymbol && DataFindFunc(target.Sym()));
}

DataNode With(DataArray* call) {
  Vtn::Object* object = call->GetObj(1);
  if (!object) ScriptError(call, "There is no such object");
  const DataThisScope scope(object);
  return DataRunBody(call, 2);
}

}  // namespace

void RegisterObjectFuncs() {
  DataRegisterBuiltins({
      {"func", Func},
      {"new", New},
      {"delete", Delete},
      {"exists", Exists},
      {"object", [](DataArray* call) { return DataNode(call->GetObj(1)); }},
      {"with", With},
      {"type_of",
       [](DataArray* call) { return DataNode(Symbol(DataTypeName(call->Evaluate(1).Type()))); }},
  });
}
