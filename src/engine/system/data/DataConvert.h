#pragma once

// How C++ types are read from script values. Message arguments, properties and FindData all go
// through DataConvert<T>::From, so a specialisation here or beside a type serves all three. The
// other direction is DataNode's constructors, or a function To where the specialisation has one.

#include "engine/system/data/DataArray.h"

template <std::integral T>
struct DataConvert<T> {
  static T From(const DataNode& node, const DataArray* source) {
    return static_cast<T>(node.Int(source));
  }
};

template <class T>
  requires std::is_enum_v<T>
struct DataConvert<T> {
  static T From(const DataNode& node, const DataArray* source) {
    // Braces compile only for an enumeration with a fixed type, which can hold any number.
    return T{static_cast<std::underlying_type_t<T>>(node.Int(source))};
  }
};

template <>
struct DataConvert<bool> {
  static bool From(const DataNode& node, const DataArray* source) { return node.Bool(source); }
};

template <>
struct DataConvert<float> {
  static float From(const DataNode& node, const DataArray* source) { return node.Float(source); }
};

template <>
struct DataConvert<Symbol> {
  static Symbol From(const DataNode& node, const DataArray* source) {
    return node.ForceSym(source);
  }
};

template <>
struct DataConvert<String> {
  static String From(const DataNode& node, const DataArray* source) { return node.Str(source); }
};

template <>
struct DataConvert<std::string_view> : DataConvert<String> {};

template <>
struct DataConvert<DataNode> {
  static DataNode From(const DataNode& node, const DataArray*) { return node.Evaluate(); }
};

template <>
struct DataConvert<DataArrayPtr> {
  static DataArrayPtr From(const DataNode& node, const DataArray* source) {
    return node.Array(source);
  }
};

/// An object, or an interface that an object implements; null for one of another class.
template <class T>
  requires std::is_polymorphic_v<T> && (!std::is_base_of_v<DataShared, T>)
struct DataConvert<T*> {
  static T* From(const DataNode& node, const DataArray* source) { return node.Obj<T>(source); }
};

template <class T>
DataNode ToDataNode(const T& value) {
  if constexpr (requires { DataConvert<T>::To(value); }) {
    return DataConvert<T>::To(value);
  } else {
    return DataNode(value);
  }
}
