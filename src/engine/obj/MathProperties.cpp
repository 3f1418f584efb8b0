#include "engine/obj/MathProperties.h"

using Vtn::Color;
using Vtn::Rect;

namespace {

enum Axis { kX, kY, kZ };

/// The whole value where the path ends, and otherwise the component that it names.
template <class T>
bool SyncWholeOrPart(const PropertyTable<T>& parts, T& whole, DataNode& value, DataArray* path,
                     int index, PropOp op) {
  if (index == path->Size()) return PropSync<T>(whole, value, path, index, op);
  return parts.Sync(whole, value, path, index, op);
}

/// One component of a vector that is a field of T.
template <class T, Vector3 T::*kField, Axis kAxis>
constexpr auto kComponent = [](T& self) -> float& { return (self.*kField)[kAxis]; };

/// A rotation in the terms in which scripts edit it.
struct AnglesAndScale {
  Vector3 degrees;
  Vector3 scale;
};

bool SyncRotation(Vtn::Matrix3& m, DataNode& value, DataArray* path, int index, PropOp op) {
  using Parts = AnglesAndScale;
  static const PropertyTable<Parts> kProperties{
      {"pitch", kComponent<Parts, &Parts::degrees, kX>},
      {"roll", kComponent<Parts, &Parts::degrees, kY>},
      {"yaw", kComponent<Parts, &Parts::degrees, kZ>},
      {"x_scale", kComponent<Parts, &Parts::scale, kX>},
      {"y_scale", kComponent<Parts, &Parts::scale, kY>},
      {"z_scale", kComponent<Parts, &Parts::scale, kZ>},
  };
  Parts parts;
  MakeEulerScale(m, parts.degrees, parts.scale);
  parts.degrees *= kDegreesPerRadian;
  if (!kProperties.Sync(parts, value, path, index, op)) return false;
  if (!IsReadOp(op)) m = Scaled(MakeRotMatrix(parts.degrees * kRadiansPerDegree), parts.scale);
  return true;
}

}  // namespace

Vector2 DataConvert<Vector2>::FromElements(const DataArray* array, int first) {
  return {array->Float(first), array->Float(first + 1)};
}

DataNode DataConvert<Vector2>::To(const Vector2& v) { return DataArray::Of({v.x, v.y}); }

Vector3 DataConvert<Vector3>::FromElements(const DataArray* array, int first) {
  return {array->Float(first), array->Float(first + 1), array->Float(first + 2)};
}

DataNode DataConvert<Vector3>::To(const Vector3& v) { return DataArray::Of({v.x, v.y, v.z}); }

Rect DataConvert<Rect>::FromElements(const DataArray* array, int first) {
  return {array->Float(first), array->Float(first + 1), array->Float(first + 2),
          array->Float(first + 3)};
}

DataNode DataConvert<Rect>::To(const Rect& rect) {
  return DataArray::Of({rect.x, rect.y, rect.w, rect.h});
}

Sphere DataConvert<Sphere>::FromElements(const DataArray* array, int first) {
  return {DataConvert<Vector3>::FromElements(array, first), array->Float(first + 3)};
}

DataNode DataConvert<Sphere>::To(const Sphere& sphere) {
  return DataArray::Of({sphere.center.x, sphere.center.y, sphere.center.z, sphere.radius});
}

Color DataConvert<Color>::From(const DataNode& node, const DataArray* source) {
  const DataNode value = node.Evaluate();
  const DataArray* channels = value.LiteralArray();
  if (channels && channels->Size() > 1) return FromElements(channels, 0);
  return Color::FromPacked(value.Int(source));
}

Color DataConvert<Color>::FromElements(const DataArray* array, int first) {
  const int count = array->Size() - first;
  if (count == 1) return From(array->Node(first), array);
  return {array->Float(first), array->Float(first + 1), array->Float(first + 2),
          count > 3 ? array->Float(first + 3) : 1};
}

bool PropSync(Vector2& v, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Vector2> kProperties{{"x", &Vector2::x}, {"y", &Vector2::y}};
  return SyncWholeOrPart(kProperties, v, value, path, index, op);
}

bool PropSync(Vector3& v, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Vector3> kProperties{
      {"x", &Vector3::x}, {"y", &Vector3::y}, {"z", &Vector3::z}};
  return SyncWholeOrPart(kProperties, v, value, path, index, op);
}

bool PropSync(Color& color, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Color> kProperties{
      {"r", &Color::r}, {"g", &Color::g}, {"b", &Color::b}, {"a", &Color::a}};
  const float alpha = color.a;
  const bool synced = SyncWholeOrPart(kProperties, color, value, path, index, op);
  if (index == path->Size()) color.a = alpha;
  return synced;
}

bool PropSync(Rect& rect, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Rect> kProperties{
      {"x", &Rect::x}, {"y", &Rect::y}, {"w", &Rect::w}, {"h", &Rect::h}};
  return SyncWholeOrPart(kProperties, rect, value, path, index, op);
}

bool PropSync(Sphere& sphere, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Sphere> kProperties{
      {"x", kComponent<Sphere, &Sphere::center, kX>},
      {"y", kComponent<Sphere, &Sphere::center, kY>},
      {"z", kComponent<Sphere, &Sphere::center, kZ>},
      {"radius", &Sphere::radius},
  };
  return SyncWholeOrPart(kProperties, sphere, value, path, index, op);
}

bool PropSync(Box& box, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Box> kProperties{
      {"min_x", kComponent<Box, &Box::min, kX>}, {"max_x", kComponent<Box, &Box::max, kX>},
      {"min_y", kComponent<Box, &Box::min, kY>}, {"max_y", kComponent<Box, &Box::max, kY>},
      {"min_z", kComponent<Box, &Box::min, kZ>}, {"max_z", kComponent<Box, &Box::max, kZ>},
  };
  return kProperties.Sync(box, value, path, index, op);
}

bool PropSync(Transform& t, DataNode& value, DataArray* path, int index, PropOp op) {
  if (index == path->Size()) return true;
  return PropSync(t.v, value, path, index, op) || SyncRotation(t.m, value, path, index, op);
}
