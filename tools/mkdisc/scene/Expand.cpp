#include "mkdisc/scene/Expand.h"

#include <algorithm>
#include <map>
#include <span>
#include <vector>

#include "engine/system/ScopedValue.h"
#include "engine/system/data/DataContext.h"

namespace mkdisc {
namespace {

constexpr int kMaxTemplateDepth = 64;

class Expander {
 public:
  DataArrayPtr ExpandArray(const DataArray* array) {
    DataArrayPtr out = DataArray::NewAt(array);
    ExpandFrom(array, 0, out);
    return out;
  }

 private:
  /// Each takes the command and the array that receives what it yields.
  using Form = void (Expander::*)(DataArray*, DataArray*);

  /// Variables that have a value until the end of the scope.
  class Bindings {
   public:
    explicit Bindings(std::vector<const DataNode*>& bound) : mBound(bound), mBase(bound.size()) {}
    ~Bindings() { mBound.resize(mBase); }

    void Set(DataNode& variable, DataNode value) {
      mScope.Set(variable, std::move(value));
      mBound.push_back(&variable);
    }

   private:
    std::vector<const DataNode*>& mBound;
    size_t mBase = 0;
    DataVarScope mScope;
  };

  Form FindForm(const DataArray* command) const {
    static const std::map<std::string_view, Form> kForms{
        {"foreach", &Expander::Foreach}, {"foreach_int", &Expander::ForeachInt},
        {"if", &Expander::If},           {"if_else", &Expander::IfElse},
        {"do", &Expander::Do},           {"template", &Expander::DefineTemplate},
        {"quote", &Expander::Quote},     {"run", &Expander::Run},
    };
    if (command->Size() == 0 || command->Type(0) != kDataSymbol) return nullptr;
    if (mTemplates.contains(command->Sym(0))) return &Expander::UseTemplate;
    const auto form = kForms.find(command->Sym(0).View());
    return form == kForms.end() ? nullptr : form->second;
  }

  void ExpandFrom(const DataArray* array, int first, DataArray* out) {
    for (int i = first; i < array->Size(); ++i) ExpandElement(array, i, out);
  }

  void ExpandElement(const DataArray* array, int i, DataArray* out) {
    if (mRunaway) return;
    const DataNode value = ValueOf(array, i);
    if (value.Type() != kDataArray || array->Type(i) == kDataArray) return out->Append(value);
    for (const DataNode& element : value.LiteralArray()->Nodes()) out->Append(element);
  }

  /// An element as one value. What a form yields makes an array.
  DataNode ValueOf(const DataArray* array, int i) {
    const DataNode& node = array->Node(i);
    switch (node.Type()) {
      case kDataArray:
        return ExpandArray(node.LiteralArray());
      case kDataCommand:
        return Execute(node.LiteralArray());
      case kDataVar:
        if (std::ranges::count(mBound, &node.Var()) == 0) {
          ScriptError(array, "$%s has no value here", DataVarName(&node.Var()));
        }
        return node.Evaluate();
      default:
        return node;
    }
  }

  /// The same, but a form that yields one plain value gives that value.
  DataNode ArgumentOf(const DataArray* array, int i) {
    const DataNode value = ValueOf(array, i);
    const bool isForm = array->Type(i) == kDataCommand && FindForm(array->Command(i));
    const DataArray* yielded = isForm ? value.LiteralArray() : nullptr;
    const bool isSingle = yielded && yielded->Size() == 1 && yielded->Type(0) != kDataArray;
    return isSingle ? yielded->Node(0) : value;
  }

  DataNode Execute(DataArray* command) {
    const Form form = FindForm(command);
    if (IsObjectName(command)) return {ExpandArray(command), kDataCommand};
    if (!form) return command->Execute();
    const DataArrayPtr out = DataArray::NewAt(command);
    (this->*form)(command, out);
    return out;
  }

  /// {foreach $x (a b c) ...} or {foreach ($x $y) ((a 1) (b 2)) ...}
  void Foreach(DataArray* command, DataArray* out) {
    const DataArrayPtr items = ValueOf(command, 2).Array(command);
    for (const DataNode& item : items->Nodes()) {
      Bindings bindings(mBound);
      if (const DataArray* variables = command->Node(1).LiteralArray()) {
        BindEach(variables, item.Array(command)->Nodes(), command, bindings);
      } else {
        bindings.Set(command->Var(1), item);
      }
      ExpandFrom(command, 3, out);
    }
  }

  /// {foreach_int $i first end ...}
  void ForeachInt(DataArray* command, DataArray* out) {
    const int first = ArgumentOf(command, 2).Int(command);
    const int end = ArgumentOf(command, 3).Int(command);
    for (int i = first; i < end; ++i) {
      Bindings bindings(mBound);
      bindings.Set(command->Var(1), i);
      ExpandFrom(command, 4, out);
    }
  }

  void If(DataArray* command, DataArray* out) {
    if (ArgumentOf(command, 1).Bool(command)) ExpandFrom(command, 2, out);
  }

  void IfElse(DataArray* command, DataArray* out) {
    ExpandElement(command, ArgumentOf(command, 1).Bool(command) ? 2 : 3, out);
  }

  /// {do ($x value) ($y value) ...}
  void Do(DataArray* command, DataArray* out) {
    Bindings bindings(mBound);
    int next = 1;
    for (; next < command->Size() && command->Type(next) == kDataArray; ++next) {
      const DataArray* binding = command->Node(next).LiteralArray();
      if (binding->Size() != 2 || binding->Type(0) != kDataVar) break;
      bindings.Set(binding->Var(0), ArgumentOf(binding, 1));
    }
    ExpandFrom(command, next, out);
  }

  /// {template name ($parameter ...) ...}
  void DefineTemplate(DataArray* command, DataArray*) {
    if (command->Type(2) != kDataArray) {
      return ScriptError(command, "A template is written {template name ($parameter) ...}");
    }
    mTemplates[command->Sym(1)] = command;
  }

  void UseTemplate(DataArray* command, DataArray* out) {
    if (mTemplateDepth == kMaxTemplateDepth) {
      mRunaway = true;
      return ScriptError(command, "The template %s never ends", command->Sym(0));
    }
    const ScopedValue depth(mTemplateDepth, mTemplateDepth + 1);
    const DataArrayPtr definition = mTemplates[command->Sym(0)];
    std::vector<DataNode> arguments;
    for (int i = 1; i < command->Size(); ++i) arguments.push_back(ArgumentOf(command, i));
    Bindings bindings(mBound);
    BindEach(definition->Node(2).LiteralArray(), arguments, command, bindings);
    ExpandFrom(definition, 3, out);
  }

  void Quote(DataArray* command, DataArray* out) {
    for (const DataNode& node : command->Nodes(1)) out->Append(node);
  }

  void Run(DataArray* command, DataArray*) {
    for (const DataNode& node : command->Nodes(1)) node.Evaluate();
  }

  /// A variable is $name, or ($name default) if its value may be left out.
  void BindEach(const DataArray* variables, std::span<const DataNode> values,
                const DataArray* where, Bindings& bindings) {
    if (std::ssize(values) > variables->Size()) {
      ScriptError(where, "Expected at most %d values", variables->Size());
    }
    for (int i = 0; i < variables->Size(); ++i) {
      const DataArray* withDefault = variables->Node(i).LiteralArray();
      DataNode& variable = withDefault ? withDefault->Var(0) : variables->Var(i);
      if (i < std::ssize(values)) {
        bindings.Set(variable, values[i]);
      } else if (withDefault) {
        bindings.Set(variable, ArgumentOf(withDefault, 1));
      } else {
        ScriptError(where, "Expected a value for $%s", DataVarName(&variable));
      }
    }
  }

  std::map<Symbol, DataArrayPtr> mTemplates;
  std::vector<const DataNode*> mBound;
  int mTemplateDepth = 0;
  bool mRunaway = false;
};

}  // namespace

bool IsObjectName(const DataArray* command) {
  return command->Size() == 2 && command->Type(0) == kDataSymbol && command->Sym(0) == "ref";
}

DataArrayPtr Expand(DataArray* source) { return Expander().ExpandArray(source); }

}  // namespace mkdisc
