#pragma once

// What scripts can get and set on a class, as one table in its SyncProperty:
//
//   bool Countdown::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
//     static const PropertyTable<Countdown> kProperties{
//         {"trigger", &Countdown::mTrigger},
//         {"seconds", &Countdown::mSeconds, &Countdown::Restart},  // called after a change
//         {"rate", &Countdown::Rate, &Countdown::SetRate},  // a getter or a member, and a setter
//         {"running", &Countdown::IsRunning},               // read-only
//         {"x", [](Countdown& self) -> float& { return self.mPosition.x; }},
//         {"steps", &Countdown::SyncSteps},  // has the parameters of SyncProperty
//     };
//     return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
//   }
//
// A lambda may stand wherever a member function does. A field may be anything that PropSync takes:
// a type with a DataConvert, a vector or list of such, or a record with a SyncProperty of its own.

#include <initializer_list>
#include <iterator>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/obj/StoredCallable.h"

/// Whether the operation leaves the property as it is.
constexpr bool IsReadOp(PropOp op) { return op == kPropGet || op == kPropSize; }

/// A single value.
template <class T>
  requires requires(DataNode node) { DataConvert<T>::From(node, nullptr); }
bool PropSync(T& field, DataNode& value, DataArray* path, int index, PropOp op) {
  if (index != path->Size() || op == kPropSize) return false;
  if (op == kPropGet) {
    value = ToDataNode(field);
  } else {
    field = DataConvert<T>::From(value, path);
  }
  return true;
}

/// A record that has properties of its own.
template <class T>
  requires requires(T& record, DataNode node) { record.SyncProperty(node, nullptr, 0, kPropGet); }
bool PropSync(T& record, DataNode& value, DataArray* path, int index, PropOp op) {
  return record.SyncProperty(value, path, index, op);
}

/// The element that `path` names at `index` in a list of `size`; nothing when it is outside.
std::optional<int> PropListIndex(DataArray* path, int index, PropOp op, int size);

/// A vector or list: its size, or an operation on the element whose index comes next in the path.
template <class List>
  requires(!std::is_same_v<List, String>) && requires(List& list) { list.emplace(list.begin()); }
bool PropSync(List& list, DataNode& value, DataArray* path, int index, PropOp op) {
  if (index == path->Size()) {
    if (op == kPropSize) value = list.size();
    return op == kPropSize;
  }
  const std::optional<int> position = PropListIndex(path, index, op, list.size());
  if (!position) return false;
  const auto at = std::next(list.begin(), *position);
  const bool pathEnds = index + 1 == path->Size();
  if (pathEnds && op == kPropRemove) {
    list.erase(at);
  } else if (pathEnds && op == kPropInsert) {
    PropSync(*list.emplace(at), value, path, index + 1, kPropSet);
  } else {
    return PropSync(*at, value, path, index + 1, op);
  }
  return true;
}

/// All of PropertyTable that does not depend on the class.
class PropertyTableBase {
 public:
  struct Property {
    const char* name = nullptr;
    bool (*thunk)(void* self, const Property& property, DataNode& value, DataArray* path, int index,
                  PropOp op) = nullptr;
    StoredCallable access;
    StoredCallable change;
  };

 protected:
  PropertyTableBase();
  ~PropertyTableBase();

  void Add(const Property& property);
  /// The property that `path` names at `index`, or null.
  const Property* Find(DataArray* path, int index) const;

 private:
  std::vector<Symbol> mNames;
  std::vector<Property> mProperties;
};

template <class T>
class PropertyTable : PropertyTableBase {
 public:
  struct Entry : Property {
    template <class Access>
    Entry(const char* name, Access access)
        : Property{name, &SyncPlain<Access>, StoredCallable(access)} {}
    template <class Access, class Change>
    Entry(const char* name, Access access, Change change)
        : Property{name, &SyncWithChange<Access, Change>, StoredCallable(access),
                   StoredCallable(change)} {}
  };

  PropertyTable(std::initializer_list<Entry> entries) {
    for (const Entry& entry : entries) Add(entry);
  }

  /// Applies the operation to the table's property, or else offers it to each of `Bases`. A path
  /// that ends at the object itself succeeds.
  template <class... Bases>
  bool Sync(T& self, DataNode& value, DataArray* path, int index, PropOp op) const {
    if (index == path->Size()) return true;
    if (const Property* property = Find(path, index)) {
      return property->thunk(&self, *property, value, path, index + 1, op);
    }
    return (... || SyncAs<Bases>(self, value, path, index, op));
  }

 private:
  template <class Base>
  static bool SyncAs(T& self, DataNode& value, DataArray* path, int index, PropOp op) {
    return self.Base::SyncProperty(value, path, index, op);
  }

  /// A value that can be changed without touching its source: a reference decays to a pointer.
  template <class Value>
  static auto Detach(const Value& value) {
    if constexpr (std::is_base_of_v<ObjPtrBase, Value>) {
      return value.Get();
    } else if constexpr (std::is_convertible_v<Value, std::string_view>) {
      return String(value);
    } else {
      return value;
    }
  }

  template <class Access>
  static bool SyncPlain(void* object, const Property& property, DataNode& value, DataArray* path,
                        int index, PropOp op) {
    T& self = *static_cast<T*>(object);
    const auto access = property.access.As<Access>();
    if constexpr (std::is_invocable_v<Access, T&, DataNode&, DataArray*, int, PropOp>) {
      return InvokeOn(access, self, value, path, index, op);
    } else if constexpr (requires { PropSync(InvokeOn(access, self), value, path, index, op); } &&
                         !std::is_const_v<
                             std::remove_reference_t<decltype(InvokeOn(access, self))>>) {
      return PropSync(InvokeOn(access, self), value, path, index, op);
    } else {
      auto copy = Detach(InvokeOn(access, self));
      return PropSync(copy, value, path, index, op);
    }
  }

  template <class Access, class Change>
  static bool SyncWithChange(void* object, const Property& property, DataNode& value,
                             DataArray* path, int index, PropOp op) {
    T& self = *static_cast<T*>(object);
    const auto change = property.change.As<Change>();
    if constexpr (std::is_invocable_v<Change, T&>) {
      if (!SyncPlain<Access>(object, property, value, path, index, op)) return false;
      if (!IsReadOp(op)) InvokeOn(change, self);
    } else {
      auto copy = Detach(InvokeOn(property.access.As<Access>(), self));
      if (!PropSync(copy, value, path, index, op)) return false;
      if (!IsReadOp(op)) InvokeOn(change, self, copy);
    }
    return true;
  }
};
