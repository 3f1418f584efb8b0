#include "engine/system/data/DataNode.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/obj/Object.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/script/DataRun.h"

namespace {

/// The bytes of a string or glob.
struct DataText final : DataShared {
  explicit DataText(std::string_view bytes) : text(bytes) {}
  String text;
};

bool IsNumber(DataType type) { return type == kDataInt || type == kDataFloat; }

[[gnu::cold]] void ReportWrongType(const DataNode& value, const char* wanted,
                                   const DataArray* source) {
  constexpr int kMaxShown = 60;
  StringStream shown;
  shown << value;
  ScriptError(source, "Expected %s, not the %s %s", wanted, DataTypeName(value.Type()),
              shown.Str().substr(0, kMaxShown));
}

/// Defined for every float, unlike a cast.
int Truncate(float value) {
  return std::isnan(value) ? 0 : static_cast<int>(std::clamp<double>(value, INT32_MIN, INT32_MAX));
}

DataNode ReadProperty(DataArray* path) {
  if (const Vtn::Object* self = DataThis()) return self->Property(path);
  ScriptError(path, "A property needs an object, and $this is none");
  return 0;
}

}  // namespace

void DataShared::Destroy() const {
  // A script can chain arrays without end, so past some depth they wait for the outermost call.
  static thread_local int sDepth = 0;
  static thread_local std::vector<const DataShared*>* sPostponed = nullptr;
  if (sDepth >= kMaxDataNesting) return sPostponed->push_back(this);

  std::vector<const DataShared*> postponed;
  if (sDepth++ == 0) sPostponed = &postponed;
  delete this;
  while (!postponed.empty()) {
    const DataShared* next = postponed.back();
    postponed.pop_back();
    delete next;
  }
  if (--sDepth == 0) sPostponed = nullptr;
}

DataNode::DataNode(std::string_view text)
    : mValue{.shared = new DataText(text)}, mType(kDataString) {
  mValue.shared->AddRef();
}

DataNode::DataNode(Vtn::Object* object)
    : mValue{.shared = object ? object->ScriptHandle() : nullptr}, mType(kDataObject) {
  if (object) mValue.shared->AddRef();
}

DataNode::DataNode(DataArray* array, DataType type) {
  if (!array) return;
  array->AddRef();
  mValue.shared = array;
  mType = type;
}

DataNode::DataNode(const DataArrayPtr& array, DataType type) : DataNode(array.Get(), type) {}

DataNode DataNode::Variable(Symbol name) {
  DataNode node;
  node.mValue.variable = &DataVariable(name);
  node.mType = kDataVar;
  return node;
}

DataNode DataNode::Glob(std::span<const uint8_t> bytes) {
  DataNode node(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
  node.mType = kDataGlob;
  return node;
}

DataNode DataNode::Evaluate() const {
  switch (mType) {
    case kDataVar:
      return *mValue.variable;
    case kDataCommand:
      return LiteralArray()->Execute();
    case kDataProperty: {
      const DataArrayPtr path = LiteralArray();
      const DataDescent descent(path);
      return descent ? ReadProperty(path) : DataNode();
    }
    default:
      return *this;
  }
}

int DataNode::Int(const DataArray* source) const {
  if (mType == kDataInt) return mValue.integer;
  const DataNode value = Evaluate();
  if (value.mType == kDataInt) return value.mValue.integer;
  if (value.mType == kDataFloat) return Truncate(value.mValue.real);
  if (!value.IsUnhandled()) ReportWrongType(value, "a number", source);
  return 0;
}

float DataNode::Float(const DataArray* source) const {
  if (mType == kDataFloat) return mValue.real;
  const DataNode value = Evaluate();
  if (value.mType == kDataFloat) return value.mValue.real;
  if (value.mType == kDataInt) return static_cast<float>(value.mValue.integer);
  if (!value.IsUnhandled()) ReportWrongType(value, "a number", source);
  return 0;
}

bool DataNode::Bool(const DataArray*) const {
  const DataNode value = Evaluate();
  if (IsNumber(value.mType)) return value.Float() != 0;
  if (value.IsText()) return !value.LiteralText().empty();
  if (value.mType == kDataObject) return value.GetObj() != nullptr;
  return !value.IsUnhandled();
}

Symbol DataNode::Sym(const DataArray* source) const {
  if (mType == kDataSymbol) return mValue.symbol;
  const DataNode value = Evaluate();
  if (value.mType == kDataSymbol) return value.mValue.symbol;
  ReportWrongType(value, "a symbol", source);
  return {};
}

Symbol DataNode::ForceSym(const DataArray* source) const {
  if (mType == kDataSymbol) return mValue.symbol;
  const DataNode value = Evaluate();
  if (value.mType == kDataSymbol) return value.mValue.symbol;
  if (value.mType == kDataString) return value.LiteralText();
  ReportWrongType(value, "a symbol", source);
  return {};
}

String DataNode::Str(const DataArray* source) const {
  const DataNode value = Evaluate();
  if (value.IsText()) return String(value.LiteralText());
  ReportWrongType(value, "text", source);
  return {};
}

DataArrayPtr DataNode::Array(const DataArray* source) const {
  const DataNode value = Evaluate();
  if (value.mType == kDataArray) return value.LiteralArray();
  ReportWrongType(value, "an array", source);
  return DataArray::New();
}

Vtn::Object* DataNode::GetObj(const DataArray*) const {
  const DataNode value = Evaluate();
  if (value.IsText()) return DataFindObject(value.LiteralText());
  if (value.mType != kDataObject || !value.mValue.shared) return nullptr;
  return static_cast<const DataObjectHandle*>(value.mValue.shared)->object;
}

DataNode& DataNode::Var(const DataArray* source) const {
  if (mType == kDataVar) return *mValue.variable;
  ReportWrongType(*this, "a variable", source);
  return DataSpareNode();
}

DataArray* DataNode::Command(const DataArray* source) const {
  if (mType == kDataCommand) return LiteralArray();
  ReportWrongType(*this, "a command", source);
  return DataSpareArray();
}

DataArray* DataNode::LiteralArray() const {
  if (mType != kDataArray && mType != kDataCommand && mType != kDataProperty) return nullptr;
  return const_cast<DataArray*>(static_cast<const DataArray*>(mValue.shared));
}

std::string_view DataNode::LiteralText() const {
  if (mType == kDataSymbol) return mValue.symbol.View();
  if (mType != kDataString && mType != kDataGlob) return {};
  return static_cast<const DataText*>(mValue.shared)->text;
}

bool DataNode::operator==(const DataNode& other) const {
  if (mType != other.mType) {
    if (IsNumber(mType) && IsNumber(other.mType)) return Float() == other.Float();
    if (IsText() && other.IsText()) return LiteralText() == other.LiteralText();
    if (IsText() && other.mType == kDataObject) return other == *this;
    if (mType != kDataObject || !other.IsText()) return false;
    const Vtn::Object* object = GetObj();
    return other.LiteralText() == (object ? std::string_view(object->Name()) : "");
  }
  switch (mType) {
    case kDataInt:
      return mValue.integer == other.mValue.integer;
    case kDataFloat:
      return mValue.real == other.mValue.real;
    case kDataVar:
      return mValue.variable == other.mValue.variable;
    case kDataFunc:
      return mValue.func == other.mValue.func;
    case kDataObject:
      return GetObj() == other.GetObj();
    case kDataSymbol:
      return mValue.symbol == other.mValue.symbol;
    case kDataUnhandled:
      return true;
    case kDataString:
    case kDataGlob:
      return LiteralText() == other.LiteralText();
    default:
      return mValue.shared == other.mValue.shared;
  }
}
