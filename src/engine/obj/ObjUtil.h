#pragma once

// Operations on objects of any class.

#include <memory>

#include "engine/obj/Object.h"

/// Registers the classes "Object" and "MsgSource".
void ObjectInit();
/// Forgets every registered class.
void ObjectTerminate();

/// Whether `className` is `base` or reaches it through the lists at "objects" <class name>
/// "superclasses" of the configuration. Every class reaches "Object".
bool IsASubclass(Symbol className, Symbol base);

/// A new, unnamed object of the same class, copied from `from`.
std::unique_ptr<Vtn::Object> CloneObject(const Vtn::Object* from, bool deep);

/// A shallow copy of `prototype`, which shares what it can with it.
template <class T>
std::unique_ptr<T> NewRndCopy(const T* prototype) {
  return std::unique_ptr<T>(dynamic_cast<T*>(CloneObject(prototype, false).release()));
}

/// The property at `path`, or nothing when there is no object, no path or no such property.
std::optional<DataNode> GetPropertyVal(const Vtn::Object* object, DataArray* path);

/// Whether two property paths name the same thing. A null path equals none.
bool PropPathCompare(const DataArray* a, const DataArray* b);
