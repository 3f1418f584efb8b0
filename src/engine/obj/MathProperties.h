#pragma once

// The math types as scripts see them. Include this where one is a property, a message argument or
// a configuration entry.
//
//   type       as one value        entry                  property paths
//   Vector2    (x y)               (key x y)              x y
//   Vector3    (x y z)             (key x y z)            x y z
//   Color      0xBBGGRR            (key r g b [a])        r g b a
//   Rect       (x y w h)           (key x y w h)          x y w h
//   Sphere     (x y z radius)      (key x y z radius)     x y z radius
//   Box                                                   min_x max_x min_y max_y min_z max_z
//   Transform                                             x y z, pitch roll yaw (degrees),
//                                                         x_scale y_scale z_scale

#include "engine/math/Color.h"
#include "engine/math/Geometry.h"
#include "engine/math/Rect.h"
#include "engine/obj/PropertyTable.h"

/// A type whose script value is the array of its components.
template <class T>
struct ComponentsConvert {
  static T From(const DataNode& node, const DataArray* source) {
    return DataConvert<T>::FromElements(node.Array(source), 0);
  }
};

template <>
struct DataConvert<Vector2> : ComponentsConvert<Vector2> {
  static Vector2 FromElements(const DataArray* array, int first);
  static DataNode To(const Vector2& v);
};

template <>
struct DataConvert<Vector3> : ComponentsConvert<Vector3> {
  static Vector3 FromElements(const DataArray* array, int first);
  static DataNode To(const Vector3& v);
};

template <>
struct DataConvert<Vtn::Rect> : ComponentsConvert<Vtn::Rect> {
  static Vtn::Rect FromElements(const DataArray* array, int first);
  static DataNode To(const Vtn::Rect& rect);
};

template <>
struct DataConvert<Sphere> : ComponentsConvert<Sphere> {
  static Sphere FromElements(const DataArray* array, int first);
  static DataNode To(const Sphere& sphere);
};

/// Either way of writing a colour is taken in either place. It is opaque unless an alpha is given.
template <>
struct DataConvert<Vtn::Color> {
  static Vtn::Color From(const DataNode& node, const DataArray* source);
  static Vtn::Color FromElements(const DataArray* array, int first);
  static DataNode To(const Vtn::Color& color) { return color.Pack(); }
};

bool PropSync(Vector2& v, DataNode& value, DataArray* path, int index, PropOp op);
bool PropSync(Vector3& v, DataNode& value, DataArray* path, int index, PropOp op);
/// Setting the colour as a whole keeps its alpha.
bool PropSync(Vtn::Color& color, DataNode& value, DataArray* path, int index, PropOp op);
bool PropSync(Vtn::Rect& rect, DataNode& value, DataArray* path, int index, PropOp op);
bool PropSync(Sphere& sphere, DataNode& value, DataArray* path, int index, PropOp op);
bool PropSync(Box& box, DataNode& value, DataArray* path, int index, PropOp op);
bool PropSync(Transform& t, DataNode& value, DataArray* path, int index, PropOp op);
