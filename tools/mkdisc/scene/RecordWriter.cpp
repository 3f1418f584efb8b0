#include "mkdisc/scene/RecordWriter.h"

#include <algorithm>

#include "engine/os/MathStream.h"
#include "engine/os/file/Path.h"
#include "engine/system/ScopedValue.h"
#include "mkdisc/scene/Expand.h"
#include "mkdisc/scene/ValueReaders.h"

namespace mkdisc {
namespace {

/// Stops a record that always contains itself.
constexpr int kMaxDepth = 256;
/// Stops the filling of a record that may contain itself.
constexpr int kMaxFillDepth = 3;

bool IsRawBytes(const Values& values) {
  return values.nodes.size() == 1 && values.nodes[0].Type() == kDataGlob;
}

/// No values, at the place of `values`.
Values Nothing(Values values) {
  values.nodes = {};
  return values;
}

}  // namespace

std::vector<uint8_t> RecordWriter::Write(const Layout& layout, const Values& entries) {
  FieldValues record(layout);
  for (const DataNode& node : entries.nodes) {
    if (DataArray* entry = AsEntry(node)) {
      record.Assign(entry->Sym(0), {entry, 1});
    } else {
      ScriptError(entries.source, "Expected (field value) in a %s", layout.name);
    }
  }
  WriteRecord(record);
  if (mOut.Fail()) ScriptError(entries.source, "%s", mOut.FailReason());
  return mOut.TakeBytes();
}

void RecordWriter::WriteRecord(FieldValues& record) {
  const Layout& layout = record.GetLayout();
  if (mDepth == kMaxDepth) mOut.SetFailed(MakeString("%s contains itself", layout.name));
  if (mOut.Fail()) return;
  const ScopedValue depth(mDepth, mDepth + 1);
  RunHooks(record);
  Written written;
  WriteMembers(layout.members, record, written);
  for (const auto& [key, given] : record.All()) {
    if (!written.contains(key)) ScriptError(given.values.source, "%s is not stored here", key);
  }
}

void RecordWriter::RunHooks(FieldValues& record) {
  // By index, since a hook may give another computed field.
  for (size_t i = 0; i < record.Computed().size(); ++i) {
    const FieldValues::Given use = record.Computed()[i];
    const auto hook = mSetting.hooks.find(use.field->key);
    if (hook == mSetting.hooks.end()) {
      return ScriptError(use.values.source, "Nothing computes %s", use.field->key);
    }
    ComputedField field(record, use.values, mSetting.inputs);
    hook->second(field);
  }
}

void RecordWriter::WriteMembers(const std::vector<Member>& members, const FieldValues& record,
                                Written& written) {
  for (const Member& member : members) {
    if (member.field) {
      written[member.field->key] = WriteField(*member.field, record);
    } else {
      const bool holds = Holds(member.condition, record.GetLayout(), written);
      WriteMembers(holds ? member.then : member.otherwise, record, written);
    }
  }
}

bool RecordWriter::Holds(const Condition& condition, const Layout& layout,
                         const Written& written) const {
  bool holds = mSetting.isRoot;
  if (condition.kind == Condition::kClass) {
    holds = layout.name == condition.name;
  } else if (condition.kind == Condition::kField) {
    const auto field = written.find(condition.name);
    const int value = field == written.end() ? 0 : field->second;
    holds = condition.values.empty() ? value != 0 : std::ranges::count(condition.values, value) > 0;
  }
  return holds != condition.negated;
}

int RecordWriter::WriteField(const Field& field, const FieldValues& record) {
  const Values* given = record.Find(field);
  if (field.type.kind == FieldType::kRecord && given && !IsRawBytes(*given)) {
    return WriteNested(field.type.name, {record.Default(field), *given});
  }
  return WriteValue(field.type, record.Get(field));
}

int RecordWriter::WriteValue(const FieldType& type, const Values& values) {
  if (IsRawBytes(values)) {
    const std::string_view bytes = values.nodes[0].LiteralText();
    return WriteBytes({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  }
  switch (type.kind) {
    case FieldType::kBool:
      return WriteInteger(ReadInteger(values) != 0, 1, values.source);
    case FieldType::kInteger:
      return WriteInteger(ReadInteger(values), type.count, values.source);
    case FieldType::kEnum:
      return WriteEnum(type.name, values);
    case FieldType::kText:
    case FieldType::kPath:
      return WriteText(type, values);
    case FieldType::kBytes:
      return WriteBytes(ReadBytes(values));
    case FieldType::kRecord:
      return WriteNested(type.name, {values});
    case FieldType::kList:
    case FieldType::kArray:
    case FieldType::kUncounted:
      return WriteElements(type, values);
    case FieldType::kOptional:
      return WriteOptional(type, values);
    case FieldType::kFloats:
      for (const float number : ReadFloats(values, type.count)) mOut << number;
      break;
    case FieldType::kQuat:
      mOut << ReadQuat(values);
      break;
    case FieldType::kColor:
      mOut << ReadColor(values);
      break;
    case FieldType::kTransform:
      mOut << ReadTransform(values);
      break;
    case FieldType::kData:
      mOut << !values.nodes.empty();
      if (!values.nodes.empty()) WriteNodes(values.nodes);
      break;
    case FieldType::kNode:
      WriteNode(ReadOne(values, 0));
      break;
    case FieldType::kComputed:
      break;
  }
  return values.nodes.size();
}

int RecordWriter::WriteInteger(int value, int bytes, const DataArray* where) {
  // Signed and unsigned fields are written alike, so either range will do.
  const int64_t range = int64_t{1} << (8 * bytes);
  if (value >= range || value < -range / 2) {
    ScriptError(where, "%d does not fit in %d bits", value, 8 * bytes);
  }
  for (int byte = bytes - 1; byte >= 0; --byte) mOut << static_cast<uint8_t>(value >> (8 * byte));
  return value;
}

int RecordWriter::WriteEnum(Symbol enumeration, const Values& values) {
  int32_t flags = 0;
  for (const DataNode& node : values.nodes) {
    flags |= mSetting.layouts.EnumValue(enumeration, node, values.source);
  }
  mOut << flags;
  return flags;
}

int RecordWriter::WriteText(const FieldType& type, const Values& values) {
  String text = ReadOne(values, "").Str(values.source);
  if (type.kind == FieldType::kPath && text.starts_with('/')) {
    text = FileRelativePath(mSetting.folder, text.substr(1));
  }
  if (std::ssize(text) > type.count) {
    ScriptError(values.source, "\"%s\" is longer than %d bytes", text, type.count);
  }
  mOut << text;
  return text.size();
}

int RecordWriter::WriteNested(Symbol name, std::initializer_list<Values> layers) {
  FieldValues record(mSetting.layouts.Find(name, nullptr));
  for (const Values& values : layers) record.Assign(values);
  WriteRecord(record);
  return 1;
}

int RecordWriter::WriteElements(const FieldType& type, const Values& values) {
  const int given = values.nodes.size();
  int count = given;
  if (type.kind == FieldType::kArray) {
    count = type.count;
    if (given > count) ScriptError(values.source, "Expected at most %d elements", count);
  } else if (ShouldFill(values)) {
    count = 1;
  }
  if (type.kind == FieldType::kList) mOut << static_cast<int32_t>(count);
  for (int i = 0; i < count; ++i) {
    WriteValue(*type.element, i < given ? values.Element(i) : Nothing(values));
  }
  return count;
}

int RecordWriter::WriteOptional(const FieldType& type, const Values& values) {
  const bool present = !values.nodes.empty() || ShouldFill(values);
  mOut << present;
  if (present) WriteValue(*type.element, values);
  return present;
}

int RecordWriter::WriteBytes(std::span<const uint8_t> bytes) {
  mOut.Write(bytes.data(), bytes.size());
  return bytes.size();
}

void RecordWriter::WriteNodes(std::span<const DataNode> nodes) {
  mOut << static_cast<int32_t>(nodes.size());
  for (const DataNode& node : nodes) WriteNode(node);
}

void RecordWriter::WriteNode(const DataNode& node) {
  const DataArray* array = node.LiteralArray();
  if (!array) {
    mOut << node;
  } else if (node.Type() == kDataCommand && IsObjectName(array)) {
    mOut << kDataObject << array->Str(1);
  } else {
    mOut << node.Type();
    WriteNodes(array->Nodes());
  }
}

bool RecordWriter::ShouldFill(const Values& values) const {
  return mSetting.fillEmpty && values.nodes.empty() && mDepth <= kMaxFillDepth;
}

}  // namespace mkdisc
