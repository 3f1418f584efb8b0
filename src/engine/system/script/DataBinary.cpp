// The binary form of script data. A node is its 32-bit type and then its value: 32 bits for a
// number, nothing for the unhandled value, a count and the nodes for the three kinds of array, and
// text for the rest (an object's or a variable's name).

#include "engine/obj/Object.h"
#include "engine/os/BinStream.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/script/DataRun.h"

namespace {

void WriteElements(BinStream& out, const DataArray* array) {
  const DataDescent descent(array);
  if (!descent) return out.SetFailed("Script data is nested too deep");
  out << static_cast<int32_t>(array->Size());
  for (const DataNode& node : array->Nodes()) out << node;
}

DataNode ReadNode(BinStream& in, int depth);

DataArrayPtr ReadElements(BinStream& in, int depth) {
  if (depth > kMaxDataNesting) in.SetFailed("Script data is nested too deep");
  const DataArrayPtr array = DataArray::New(in.ReadCount(sizeof(DataType)));
  array->SetFileLine(in.Name(), 0);
  for (int i = 0; i < array->Size() && !in.Fail(); ++i) array->Node(i) = ReadNode(in, depth + 1);
  return array;
}

DataNode ReadGlob(BinStream& in) {
  const String bytes = in.ReadString();
  return DataNode::Glob({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

DataNode ReadNode(BinStream& in, int depth) {
  switch (const auto type = in.Get<DataType>()) {
    case kDataInt:
      return in.Get<int32_t>();
    case kDataFloat:
      return in.Get<float>();
    case kDataVar:
      return DataNode::Variable(in.Get<Symbol>());
    case kDataObject:
      return DataFindObject(in.ReadString());
    case kDataSymbol:
      return in.Get<Symbol>();
    case kDataUnhandled:
      return DataNode::Unhandled();
    case kDataArray:
    case kDataCommand:
    case kDataProperty:
      return DataNode(ReadElements(in, depth), type);
    case kDataString:
      return in.ReadString();
    case kDataGlob:
      return ReadGlob(in);
    default:
      in.SetFailed(MakeString("Script data of unknown type %d", type));
      return 0;
  }
}

}  // namespace

BinStream& operator<<(BinStream& out, const DataNode& node) {
  // Its name calls a function just as well.
  if (node.Type() == kDataFunc) return out << kDataSymbol << DataFuncName(node.LiteralFunc());

  out << node.Type();
  if (const DataArray* array = node.LiteralArray()) {
    WriteElements(out, array);
    return out;
  }
  switch (node.Type()) {
    case kDataInt:
      return out << static_cast<int32_t>(node.Int());
    case kDataFloat:
      return out << node.Float();
    case kDataVar:
      return out << DataVarName(&node.Var());
    case kDataObject:
      return out << (node.GetObj() ? node.GetObj()->Name() : "");
    case kDataUnhandled:
      return out;
    default:
      return out << node.LiteralText();
  }
}

BinStream& operator>>(BinStream& in, DataNode& node) {
  node = ReadNode(in, 0);
  if (in.Fail()) node = 0;
  return in;
}

BinStream& operator<<(BinStream& out, const DataArray* array) {
  out << (array != nullptr);
  if (array) WriteElements(out, array);
  return out;
}

BinStream& operator>>(BinStream& in, DataArrayPtr& array) {
  array = in.Get<bool>() ? ReadElements(in, 0) : DataArrayPtr();
  if (in.Fail()) array = nullptr;
  return in;
}
