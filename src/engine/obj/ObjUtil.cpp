#include "engine/obj/ObjUtil.h"

#include <algorithm>

#include "engine/system/SystemConfig.h"

namespace {

/// Deeper than any real hierarchy; it ends the walk if the lists form a circle.
constexpr int kMaxClassDepth = 16;

bool Reaches(Symbol className, Symbol base, int depth) {
  if (className == base) return true;
  const DataArray* list = FindSystemConfig("objects", className, "superclasses");
  if (!list || depth == kMaxClassDepth) return false;
  const auto parents = list->Nodes(1);
  return std::any_of(parents.begin(), parents.end(), [&](const DataNode& parent) {
    return Reaches(parent.Sym(list), base, depth + 1);
  });
}

bool SameStep(const DataNode& a, const DataNode& b) {
  if (a.Type() != b.Type()) return false;
  return a.Type() == kDataInt ? a.Int() == b.Int() : a.LiteralText() == b.LiteralText();
}

}  // namespace

bool IsASubclass(Symbol className, Symbol base) {
  return base == Vtn::Object::StaticClassName() || Reaches(className, base, 0);
}

std::unique_ptr<Vtn::Object> CloneObject(const Vtn::Object* from, bool deep) {
  std::unique_ptr<Vtn::Object> clone = from ? Vtn::Object::NewObject(from->ClassName()) : nullptr;
  if (clone) clone->Copy(from, deep ? Vtn::Object::kCopyDeep : Vtn::Object::kCopyShallow);
  return clone;
}

std::optional<DataNode> GetPropertyVal(const Vtn::Object* object, DataArray* path) {
  if (!object || !path || path->Size() == 0) return std::nullopt;
  return object->FindProperty(path);
}

bool PropPathCompare(const DataArray* a, const DataArray* b) {
  if (!a || !b) return false;
  const auto first = a->Nodes();
  const auto second = b->Nodes();
  return std::equal(first.begin(), first.end(), second.begin(), second.end(), SameStep);
}
