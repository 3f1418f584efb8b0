#include "mkdisc/scene/Layout.h"

#include <algorithm>

#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"

namespace mkdisc {
namespace {

struct BuiltInType {
  const char* name;
  FieldType::Kind kind;
  int count = 0;
};

constexpr BuiltInType kBuiltInTypes[] = {
    {"bool", FieldType::kBool},
    {"byte", FieldType::kInteger, 1},
    {"short", FieldType::kInteger, 2},
    {"int", FieldType::kInteger, 4},
    {"float", FieldType::kFloats, 1},
    {"vec2", FieldType::kFloats, 2},
    {"vec3", FieldType::kFloats, 3},
    {"vec4", FieldType::kFloats, 4},
    {"quat", FieldType::kQuat},
    {"color", FieldType::kColor},
    {"transform", FieldType::kTransform},
    {"string", FieldType::kText, INT32_MAX},
    {"symbol", FieldType::kText, BinStream::kMaxSymbolLength},
    {"ref", FieldType::kText, BinStream::kMaxNameLength},
    {"path", FieldType::kPath, BinStream::kMaxPathLength},
    {"data", FieldType::kData},
    {"node", FieldType::kNode},
    {"bytes", FieldType::kBytes},
    {"list", FieldType::kList},
    {"array", FieldType::kArray},
    {"uncounted", FieldType::kUncounted},
    {"optional", FieldType::kOptional},
    {"computed", FieldType::kComputed},
};

bool HasElements(FieldType::Kind kind) {
  return kind == FieldType::kList || kind == FieldType::kArray || kind == FieldType::kUncounted ||
         kind == FieldType::kOptional;
}

bool IsSymbol(const DataNode& node, const char* text) {
  return node.Type() == kDataSymbol && node.LiteralText() == text;
}

/// Builds one layout from the members of its declaration.
class LayoutParser {
 public:
  LayoutParser(LayoutSet& set, Symbol name) : mSet(set) {
    mLayout.name = name;
    mLayout.isDirectory = name == ObjectDir::StaticClassName();
  }

  Layout Parse(const Values& members) {
    for (const DataNode& node : members.nodes) ParseMember(node, members.source, mLayout.members);
    if (mTakesHalves && !mHasOwnSplit) {
      ScriptError(members.source, "%s needs a (split) between its pre and post", mLayout.name);
    }
    return std::move(mLayout);
  }

 private:
  void ParseMember(const DataNode& node, const DataArray* where, std::vector<Member>& out) {
    DataArray* entry = AsEntry(node);
    if (!entry) return ScriptError(where, "A member is written (type name default)");
    const Symbol keyword = entry->Sym(0);
    if (keyword == "revision") {
      AddField(keyword, {.type = {FieldType::kInteger, 4}, .fallback = {entry, 1}}, out);
    } else if (keyword == "base" || keyword == "pre" || keyword == "post") {
      ParseBase(entry, out);
    } else if (keyword == "split") {
      ParseSplit(entry, out);
    } else if (keyword == "default") {
      ParseDefault(entry);
    } else if (keyword == "if") {
      ParseIf(entry, out);
    } else {
      ParseField(entry, out);
    }
  }

  void ParseField(DataArray* entry, std::vector<Member>& out) {
    int next = 0;
    Field field{.type = ParseType(entry, next)};
    const bool named = next < entry->Size() && entry->Type(next) == kDataSymbol;
    const Symbol name = named ? entry->Sym(next++) : Symbol();
    field.fallback = {entry, next};
    const DataArray* first = next < entry->Size() ? AsEntry(entry->Node(next)) : nullptr;
    if (first && first->Sym(0) == "like") field.like = mLayout.FindField(first->Sym(1), first);
    AddField(name, std::move(field), out);
  }

  FieldType ParseType(const DataArray* entry, int& next) {
    const Symbol name = entry->Sym(next++);
    const auto* builtIn = std::ranges::find_if(
        kBuiltInTypes, [&](const BuiltInType& type) { return name == type.name; });
    if (builtIn == std::end(kBuiltInTypes)) {
      if (mSet.IsEnum(name)) return {.kind = FieldType::kEnum, .name = name};
      if (mSet.IsRecord(name)) return {.kind = FieldType::kRecord, .name = name};
      ScriptError(entry, "There is no type %s", name);
      return {};
    }
    FieldType type{builtIn->kind, builtIn->count};
    if (type.kind == FieldType::kArray) type.count = entry->Int(next++);
    if (HasElements(type.kind)) type.element = std::make_shared<FieldType>(ParseType(entry, next));
    return type;
  }

  void AddField(Symbol name, Field field, std::vector<Member>& out) {
    if (!name.Null()) field.key = MakeString("%s.%s", mLayout.name, name);
    const auto added = std::make_shared<const Field>(std::move(field));
    out.push_back({.field = added});
    if (name.Null() || !mLayout.fields.emplace(added->key, added).second) return;
    mLayout.fields[name] = added;
    mOwnNames.push_back(name);
    if (name != "revision") mLayout.order.push_back(added);
  }

  void ParseBase(const DataArray* entry, std::vector<Member>& out) {
    const Symbol keyword = entry->Sym(0);
    const Layout& base = mSet.Find(entry->Sym(1), entry);
    const auto split = base.members.begin() + base.split.value_or(base.members.size());
    if (keyword != "base") {
      mTakesHalves = true;
    } else if (base.split && !mLayout.split && &out == &mLayout.members) {
      mLayout.split = out.size() + *base.split;
    }
    out.insert(out.end(), keyword == "post" ? split : base.members.begin(),
               keyword == "pre" ? split : base.members.end());
    Inherit(base);
  }

  void Inherit(const Layout& base) {
    mLayout.isDirectory |= base.isDirectory;
    for (const auto& field : base.order) {
      if (!mLayout.fields.contains(field->key)) mLayout.order.push_back(field);
    }
    for (const auto& [name, field] : base.fields) {
      const auto [known, isNew] = mLayout.fields.emplace(name, field);
      if (!isNew && known->second != field && std::ranges::count(mOwnNames, name) == 0) {
        known->second = nullptr;
      }
    }
    mLayout.defaults.insert(base.defaults.begin(), base.defaults.end());
  }

  void ParseSplit(const DataArray* entry, const std::vector<Member>& out) {
    if (mHasOwnSplit || &out != &mLayout.members) {
      return ScriptError(entry, "A record splits once, and outside any condition");
    }
    mHasOwnSplit = true;
    mLayout.split = out.size();
  }

  void ParseDefault(DataArray* entry) {
    if (const auto field = mLayout.FindField(entry->Sym(1), entry)) {
      mLayout.defaults[field->key] = {entry, 2};
    }
  }

  void ParseIf(const DataArray* entry, std::vector<Member>& out) {
    Member choice{.condition = ParseCondition(entry->Node(1), entry)};
    std::vector<Member>* branch = &choice.then;
    for (const DataNode& node : entry->Nodes(2)) {
      if (IsSymbol(node, "else")) {
        branch = &choice.otherwise;
      } else {
        ParseMember(node, entry, *branch);
      }
    }
    out.push_back(std::move(choice));
  }

  Condition ParseCondition(const DataNode& node, const DataArray* where) {
    if (IsSymbol(node, "root")) return {Condition::kRoot};
    if (IsSymbol(node, "proxy")) return {.kind = Condition::kRoot, .negated = true};
    const DataArray* test = AsEntry(node);
    if (!test) return FieldCondition(node.Sym(where), {}, where);
    if (test->Sym(0) == "class") return {.kind = Condition::kClass, .name = test->Sym(1)};
    if (test->Sym(0) != "not") return FieldCondition(test->Sym(0), test->Nodes(1), test);
    Condition condition = ParseCondition(test->Node(1), test);
    condition.negated = !condition.negated;
    return condition;
  }

  Condition FieldCondition(Symbol name, std::span<const DataNode> values, const DataArray* where) {
    const auto field = mLayout.FindField(name, where);
    if (!field) return {};
    Condition condition{.kind = Condition::kField, .name = field->key};
    for (const DataNode& value : values) {
      condition.values.push_back(mSet.EnumValue(field->type.name, value, where));
    }
    return condition;
  }

  LayoutSet& mSet;
  Layout mLayout;
  std::vector<Symbol> mOwnNames;
  bool mHasOwnSplit = false;
  bool mTakesHalves = false;
};

}  // namespace

DataArray* AsEntry(const DataNode& node) {
  DataArray* array = node.Type() == kDataArray ? node.LiteralArray() : nullptr;
  return array && array->Size() > 0 && array->Type(0) == kDataSymbol ? array : nullptr;
}

Values Values::Element(size_t i) const {
  if (nodes[i].Type() == kDataArray) return {nodes[i].LiteralArray(), 0};
  Values element = *this;
  element.nodes = nodes.subspan(i, 1);
  return element;
}

std::shared_ptr<const Field> Layout::FindField(Symbol fieldName, const DataArray* where) const {
  const auto found = fields.find(fieldName);
  if (found == fields.end()) {
    ScriptError(where, "%s has no field %s", name, fieldName);
    return nullptr;
  }
  if (!found->second) {
    ScriptError(where, "Two bases of %s have a field %s: write Base.%s", name, fieldName,
                fieldName);
  }
  return found->second;
}

void LayoutSet::Add(DataArray* file) {
  for (const DataNode& node : file->Nodes()) {
    DataArray* entry = AsEntry(node);
    const Symbol keyword = entry ? entry->Sym(0) : Symbol();
    if (keyword != "class" && keyword != "record" && keyword != "enum") {
      return ScriptError(entry ? entry : file, "Expected a class, a record or an enum");
    }
    const auto [known, isNew] = mDeclarations.emplace(entry->Sym(1), entry);
    if (!isNew) {
      ScriptError(entry, "%s is already declared in %s", known->first, known->second->File());
    }
  }
}

void LayoutSet::Check() {
  for (const auto& [name, declaration] : mDeclarations) {
    if (IsRecord(name)) Find(name, declaration);
  }
}

std::vector<Symbol> LayoutSet::Classes() const {
  std::vector<Symbol> classes;
  for (const auto& [name, declaration] : mDeclarations) {
    if (IsClass(name)) classes.push_back(name);
  }
  return classes;
}

DataArray* LayoutSet::Declaration(Symbol name, Symbol keyword) const {
  const auto found = mDeclarations.find(name);
  const bool matches = found != mDeclarations.end() && found->second->Sym(0) == keyword;
  return matches ? found->second.Get() : nullptr;
}

const Layout& LayoutSet::Find(Symbol name, const DataArray* where) {
  static const Layout kEmpty;
  if (!IsRecord(name)) {
    ScriptError(where, "There is no layout %s", name);
    return kEmpty;
  }
  const auto [entry, isNew] = mLayouts.try_emplace(name);
  if (isNew) entry->second = Parse(name, {mDeclarations[name], 2});
  if (entry->second) return *entry->second;
  ScriptError(where, "%s is its own base", name);
  return kEmpty;
}

Layout LayoutSet::Parse(Symbol name, const Values& members) {
  return LayoutParser(*this, name).Parse(members);
}

int LayoutSet::EnumValue(Symbol enumeration, const DataNode& value, const DataArray* where) const {
  const DataArray* declaration = Declaration(enumeration, "enum");
  if (!declaration || value.Type() == kDataInt) return value.Int(where);
  String choices;
  int number = 0;
  for (const DataNode& node : declaration->Nodes(2)) {
    const DataArray* numbered = AsEntry(node);
    if (numbered) number = numbered->Int(1);
    const Symbol name = numbered ? numbered->Sym(0) : node.Sym(declaration);
    if (name.View() == value.LiteralText()) return number;
    choices += MakeString(" %s", name);
    ++number;
  }
  ScriptError(where, "A %s is one of:%s", enumeration, choices);
  return 0;
}

}  // namespace mkdisc
