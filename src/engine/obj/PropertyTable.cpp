#include "engine/obj/PropertyTable.h"

#include <algorithm>

#include "engine/system/Debug.h"

std::optional<int> PropListIndex(DataArray* path, int index, PropOp op, int size) {
  const int position = path->Int(index);
  const bool mayBeEnd = op == kPropInsert && index + 1 == path->Size();
  if (position >= 0 && (position < size || (mayBeEnd && position == size))) return position;
  if (op != kPropGet) Warn("Index %d is outside a list property of %d elements", position, size);
  return std::nullopt;
}

PropertyTableBase::PropertyTableBase() = default;
PropertyTableBase::~PropertyTableBase() = default;

void PropertyTableBase::Add(const Property& property) {
  mNames.emplace_back(property.name);
  mProperties.push_back(property);
}

const PropertyTableBase::Property* PropertyTableBase::Find(DataArray* path, int index) const {
  const auto found = std::find(mNames.begin(), mNames.end(), path->ForceSym(index));
  return found == mNames.end() ? nullptr : &mProperties[found - mNames.begin()];
}
