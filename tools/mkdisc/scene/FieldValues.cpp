#include "mkdisc/scene/FieldValues.h"

#include "engine/os/file/Path.h"

namespace mkdisc {

DataArrayPtr ToArray(const Values& values) {
  DataArrayPtr array = DataArray::NewAt(values.source);
  for (const DataNode& node : values.nodes) array->Append(node);
  return array;
}

void FieldValues::Assign(const Values& values) {
  bool byName = false;
  for (size_t i = 0; i < values.nodes.size(); ++i) {
    DataArray* entry = AsEntry(values.nodes[i]);
    byName =
        byName || i >= mLayout.order.size() || (entry && mLayout.fields.contains(entry->Sym(0)));
    if (!byName) {
      Assign(mLayout.order[i], values.Element(i));
    } else if (entry) {
      Assign(entry->Sym(0), {entry, 1});
    } else {
      ScriptError(values.source, "Expected (field value) in a %s", mLayout.name);
    }
  }
}

void FieldValues::Assign(Symbol name, const Values& values) {
  if (const auto field = mLayout.FindField(name, values.source)) Assign(field, values);
}

void FieldValues::Assign(const std::shared_ptr<const Field>& field, const Values& values) {
  const FieldType::Kind kind = field->type.kind;
  const bool isNumber = kind == FieldType::kBool || kind == FieldType::kInteger ||
                        kind == FieldType::kFloats || kind == FieldType::kColor;
  if (isNumber && values.nodes.empty()) ScriptError(values.source, "%s needs a value", field->key);
  if (kind == FieldType::kComputed) {
    mComputed.push_back({field, values});
  } else {
    mGiven[field->key] = {field, values};
  }
}

const Values* FieldValues::Find(const Field& field) const {
  const auto given = mGiven.find(field.key);
  return given == mGiven.end() ? nullptr : &given->second.values;
}

const Values& FieldValues::Default(const Field& field) const {
  const auto changed = mLayout.defaults.find(field.key);
  if (changed != mLayout.defaults.end()) return changed->second;
  return field.like ? Get(*field.like) : field.fallback;
}

const Values& FieldValues::Get(const Field& field) const {
  const Values* given = Find(field);
  return given ? *given : Default(field);
}

ComputedField::ComputedField(FieldValues& record, const Values& args, std::vector<String>& inputs)
    : mRecord(record), mArgs(ToArray(args)), mInputs(inputs) {}

bool ComputedField::IsSet(Symbol field) const {
  const auto found = mRecord.GetLayout().FindField(field, mArgs);
  return found && mRecord.Find(*found);
}

DataArrayPtr ComputedField::Get(Symbol field) const {
  const auto found = mRecord.GetLayout().FindField(field, mArgs);
  return ToArray(found ? mRecord.Get(*found) : Values());
}

void ComputedField::Set(Symbol field, DataArray* values) {
  if (values->File().Null()) values->SetFileLine(mArgs->File(), mArgs->Line());
  mRecord.Assign(field, {values, 0});
}

void ComputedField::SetBytes(Symbol field, std::span<const uint8_t> bytes) {
  Set(field, DataArray::Of({DataNode::Glob(bytes)}));
}

String ComputedField::Input(std::string_view path) {
  return mInputs.emplace_back(FileMakePath(FileGetPath(mArgs->File().View()), path));
}

}  // namespace mkdisc
