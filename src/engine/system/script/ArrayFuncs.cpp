// Arrays. Each function takes all its arguments before it touches the array, since evaluating one
// may resize it.

#include <algorithm>
#include <list>

#include "engine/math/Rand.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

constexpr int kMaxResize = 1 << 20;

/// The array that a function works on, which costs a restricted script its size.
DataArrayPtr Subject(const DataArray* call, int index = 1) {
  DataArrayPtr array = call->Array(index);
  DataChargeWork(call, array->Size());
  return array;
}

/// Blames the call for a bad index, and not the place where the array was made.
bool CheckIndex(const DataArray* call, int index, int limit) {
  if (index < 0 || index >= limit) ScriptError(call, "Index %d is out of range", index);
  return !gDataRun.Halted();
}

bool Reaches(const DataNode& node, const DataArray* target) {
  const DataArray* array = node.LiteralArray();
  if (!array || array == target) return array != nullptr;
  const DataDescent descent(array);
  return !descent || std::ranges::any_of(array->Nodes(), [=](const DataNode& element) {
    return Reaches(element, target);
  });
}

/// An array inside itself would never be freed.
bool CheckStorable(const DataArray* call, const DataNode& value, const DataArray* array) {
  if (Reaches(value, array)) ScriptError(call, "An array cannot hold itself");
  return !gDataRun.Halted();
}

DataNode ElementAt(const DataArray* call, const DataArray* array, int index) {
  return CheckIndex(call, index, array->Size()) ? array->Evaluate(index) : DataNode();
}

int IndexOf(const DataArray* array, const DataNode& value) {
  for (int i = 0; i < array->Size(); ++i) {
    if (array->Node(i) == value) return i;
  }
  return -1;
}

DataNode MakeArray(DataArray* call) {
  const DataArrayPtr array = DataArray::NewAt(call);
  for (int i = 1; i < call->Size(); ++i) array->Append(call->Evaluate(i));
  return array;
}

DataNode Range(DataArray* call) {
  const DataArrayPtr array = DataArray::NewAt(call);
  const int begin = call->Int(1);
  const int64_t size = std::max<int64_t>(int64_t{call->Int(2)} - begin, 0);
  if (size > kMaxResize) ScriptError(call, "An array of %d is too large", size);
  for (int i = 0; i < size && !gDataRun.Halted() && DataChargeWork(call, 1); ++i) {
    array->Append(begin + i);
  }
  return array;
}

DataNode Elem(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  return ElementAt(call, array, call->Int(2));
}

DataNode LastElem(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  return ElementAt(call, array, array->Size() - 1);
}

DataNode RandomElem(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  return ElementAt(call, array, array->Size() > 0 ? RandomInt(0, array->Size()) : 0);
}

DataNode FindElem(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  return IndexOf(array, call->Evaluate(2));
}

DataNode SetElem(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  const int index = call->Int(2);
  const DataNode value = call->Evaluate(3);
  if (CheckIndex(call, index, array->Size()) && CheckStorable(call, value, array)) {
    array->Node(index) = value;
  }
  return value;
}

DataNode InsertElem(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  const int index = call->Int(2);
  const DataNode value = call->Evaluate(3);
  if (CheckIndex(call, index, array->Size() + 1) && CheckStorable(call, value, array)) {
    array->Insert(index, value);
  }
  return array;
}

DataNode PushBack(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  for (int i = 2; i < call->Size(); ++i) {
    const DataNode value = call->Evaluate(i);
    if (CheckStorable(call, value, array)) array->Append(value);
  }
  return array;
}

DataNode TakeAt(const DataArray* call, DataArray* array, int index) {
  if (!CheckIndex(call, index, array->Size())) return 0;
  DataNode taken = array->Node(index);
  array->Remove(index);
  return taken;
}

DataNode PopBack(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  return TakeAt(call, array, array->Size() - 1);
}

DataNode RemoveAt(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  return TakeAt(call, array, call->Int(2));
}

DataNode RemoveElem(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  const int index = IndexOf(array, call->Evaluate(2));
  if (index >= 0) array->Remove(index);
  return index >= 0;
}

DataNode Resize(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  const int size = call->Int(2);
  if (CheckIndex(call, size, kMaxResize) && DataChargeWork(call, size)) array->Resize(size);
  return array;
}

DataNode Slice(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  const int begin = call->Int(2);
  const int end = call->Size() > 3 ? call->Int(3) : INT32_MAX;
  const DataArrayPtr slice = DataArray::NewAt(call);
  for (int i = std::max(begin, 0); i < std::min(end, array->Size()); ++i) {
    slice->Append(array->Node(i));
  }
  return slice;
}

DataNode Concat(DataArray* call) {
  const DataArrayPtr whole = DataArray::NewAt(call);
  for (int i = 1; i < call->Size() && !gDataRun.Halted(); ++i) {
    const DataArrayPtr part = Subject(call, i);
    for (const DataNode& node : part->Nodes()) whole->Append(node);
  }
  return whole;
}

DataNode Reverse(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  for (int i = 0, j = array->Size() - 1; i < j; ++i, --j) std::swap(array->Node(i), array->Node(j));
  return array;
}

DataNode Shuffle(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  for (int i = array->Size() - 1; i > 0; --i) {
    std::swap(array->Node(i), array->Node(RandomInt(0, i + 1)));
  }
  return array;
}

struct Visited {
  DataNode element;
  DataNode result;
};

/// For {function $variable array commands...}: what the commands give for each element.
std::list<Visited> VisitElements(const DataArray* call) {
  DataNode& variable = call->Var(1);
  const DataArrayPtr elements = call->Array(2)->Clone(false);
  const DataVarScope scope(variable);
  std::list<Visited> visited;
  for (const DataNode& element : elements->Nodes()) {
    variable = element.Evaluate();
    visited.push_back({variable, DataRunBody(call, 3)});
  }
  return visited;
}

DataNode Map(DataArray* call) {
  const DataArrayPtr results = DataArray::NewAt(call);
  for (const Visited& visit : VisitElements(call)) results->Append(visit.result);
  return results;
}

DataNode Filter(DataArray* call) {
  const DataArrayPtr kept = DataArray::NewAt(call);
  for (const Visited& visit : VisitElements(call)) {
    if (visit.result.Bool()) kept->Append(visit.element);
  }
  return kept;
}

/// A merge sort, which keeps ties in order and stays in bounds whatever the keys are.
DataNode SortByResult(const DataArray* call, std::list<Visited> visited) {
  visited.sort(
      [=](const Visited& a, const Visited& b) { return DataLess(call, a.result, b.result); });
  const DataArrayPtr sorted = DataArray::NewAt(call);
  for (const Visited& visit : visited) sorted->Append(visit.element);
  return sorted;
}

DataNode Sorted(DataArray* call) {
  const DataArrayPtr array = Subject(call);
  std::list<Visited> visited;
  for (const DataNode& node : array->Nodes()) visited.push_back({node, node});
  return SortByResult(call, std::move(visited));
}

DataNode FindValue(DataArray* call) {
  const DataArrayPtr array = call->Array(1);
  const DataArrayPtr key = DataArray::Of({call->Evaluate(2)});
  key->SetFileLine(call->File(), call->Line());
  const bool hasFallback = call->Size() > 3;
  const DataArrayPtr entry = DataFollowKeys(array, key, 0, !hasFallback);
  return entry ? ElementAt(call, entry, 1) : call->Evaluate(3);
}

DataNode MergeData(DataArray* call) {
  const DataArrayPtr dest = Subject(call);
  DataMergeTags(dest, call->Array(2)->Clone());
  return dest;
}

}  // namespace

DataArrayPtr DataFollowKeys(DataArrayPtr array, const DataArray* call, int firstKey,
                            bool required) {
  for (int i = firstKey; array && i < call->Size(); ++i) {
    const DataNode key = call->Evaluate(i);
    DataChargeWork(call, array->Size());
    array = key.Type() == kDataInt ? array->FindArray(key.Int(), required)
                                   : array->FindArray(key.ForceSym(call), required);
  }
  return array;
}

void RegisterArrayFuncs() {
  DataRegisterBuiltins({
      {"array", MakeArray},
      {"range", Range},
      {"clone", [](DataArray* call) { return DataNode(call->Array(1)->Clone()); }},
      {"slice", Slice},
      {"concat", Concat},
      {"map", Map},
      {"filter", Filter},
      {"sorted", Sorted},
      {"sorted_by", [](DataArray* call) { return SortByResult(call, VisitElements(call)); }},

      {"size", [](DataArray* call) { return DataNode(call->Array(1)->Size()); }},
      {"elem", Elem},
      {"first_elem", [](DataArray* call) { return ElementAt(call, call->Array(1), 0); }},
      {"last_elem", LastElem},
      {"random_elem", RandomElem},
      {"find_elem", FindElem},
      {"contains", [](DataArray* call) { return DataNode(FindElem(call).Int() >= 0); }},
      {"find",
       [](DataArray* call) { return DataNode(DataFollowKeys(call->Array(1), call, 2, false)); }},
      {"find_value", FindValue},

      {"set_elem", SetElem},
      {"insert_elem", InsertElem},
      {"push_back", PushBack},
      {"pop_back", PopBack},
      {"remove_at", RemoveAt},
      {"remove_elem", RemoveElem},
      {"resize", Resize},
      {"reverse", Reverse},
      {"shuffle", Shuffle},
      {"merge_data", MergeData},
  });
}
