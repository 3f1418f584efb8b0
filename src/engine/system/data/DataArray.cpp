#include "engine/system/data/DataArray.h"

#include <algorithm>

#include "engine/system/script/DataRun.h"

namespace {

template <class IsKey>
DataArray* FindEntry(std::span<const DataNode> nodes, IsKey isKey) {
  for (const DataNode& node : nodes) {
    if (node.Type() != kDataArray) continue;
    DataArray* entry = node.LiteralArray();
    if (entry->Size() > 0 && isKey(entry->Node(0))) return entry;
  }
  return nullptr;
}

[[gnu::cold]] DataArray* ReportMissingEntry(const DataArray* array, FormatArg key) {
  const std::string_view tag = array->Size() > 0 ? array->Node(0).LiteralText() : "";
  ScriptErrorText(array, tag.empty() ? "No entry (%s)" : "No entry (%s) in (%s)", {key, tag});
  return DataSpareArray();
}

}  // namespace

DataArrayPtr DataArray::New(int size) {
  const DataArrayPtr array = new DataArray;
  array->Resize(size);
  return array;
}

DataArrayPtr DataArray::NewAt(const DataArray* where) {
  DataArrayPtr array = New();
  if (where) array->SetFileLine(where->mFile, where->mLine);
  return array;
}

DataArrayPtr DataArray::Of(std::initializer_list<DataNode> nodes) {
  const DataArrayPtr array = new DataArray;
  array->mNodes = nodes;
  return array;
}

DataArrayPtr DataArray::Clone(bool deep, bool evaluate) const {
  const DataArrayPtr copy = New();
  copy->SetFileLine(mFile, mLine);
  const DataDescent descent(this);
  if (!descent) return copy;

  copy->mNodes = mNodes;
  for (DataNode& node : copy->mNodes) {
    if (evaluate) node = node.Evaluate();
    const DataArray* inner = deep ? node.LiteralArray() : nullptr;
    if (inner)
      node = DataNode(inner->Clone(true, evaluate && node.Type() == kDataArray), node.Type());
  }
  return copy;
}

void DataArray::Resize(int size) { mNodes.resize(std::max(size, 0)); }

void DataArray::Append(DataNode node) { mNodes.push_back(std::move(node)); }

void DataArray::Insert(int index, DataNode node) {
  if (index >= 0 && index <= Size()) {
    mNodes.insert(mNodes.begin() + index, std::move(node));
  } else {
    Missing(index);
  }
}

void DataArray::Remove(int index) {
  if (index >= 0 && index < Size()) {
    mNodes.erase(mNodes.begin() + index);
  } else {
    Missing(index);
  }
}

bool DataArray::Contains(const DataNode& node) const {
  return std::find(mNodes.begin(), mNodes.end(), node) != mNodes.end();
}

DataArray* DataArray::FindArray(Symbol key, bool required) const {
  DataArray* entry = FindEntry(
      mNodes, [key](const DataNode& tag) { return tag.Type() == kDataSymbol && tag.Sym() == key; });
  return entry || !required ? entry : ReportMissingEntry(this, key);
}

DataArray* DataArray::FindArray(int key, bool required) const {
  DataArray* entry = FindEntry(
      mNodes, [key](const DataNode& tag) { return tag.Type() == kDataInt && tag.Int() == key; });
  return entry || !required ? entry : ReportMissingEntry(this, key);
}

DataNode& DataArray::Missing(int index) {
  ScriptError(this, "No element %d in an array of %d", index, Size());
  return DataSpareNode();
}
