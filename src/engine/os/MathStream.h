#pragma once

// The stream forms of the math types: their floats, in the order of the fields. A key is its value
// and then its frame, and a list of keys streams as any other sequence.

#include <memory>

#include "engine/math/Color.h"
#include "engine/math/Geometry.h"
#include "engine/math/Keys.h"
#include "engine/math/Rect.h"
#include "engine/os/BinStream.h"

struct BSPNode;

BinStream& operator>>(BinStream& in, Vector2& v);
BinStream& operator>>(BinStream& in, Vector3& v);
BinStream& operator>>(BinStream& in, Vtn::Quat& q);
BinStream& operator>>(BinStream& in, Vtn::Matrix3& m);
BinStream& operator>>(BinStream& in, Transform& t);
BinStream& operator>>(BinStream& in, Vtn::Color& color);
BinStream& operator>>(BinStream& in, Vtn::Rect& rect);
BinStream& operator>>(BinStream& in, Plane& plane);
BinStream& operator>>(BinStream& in, Sphere& sphere);
BinStream& operator>>(BinStream& in, Box& box);

BinStream& operator<<(BinStream& out, const Vector2& v);
BinStream& operator<<(BinStream& out, const Vector3& v);
BinStream& operator<<(BinStream& out, const Vtn::Quat& q);
BinStream& operator<<(BinStream& out, const Vtn::Matrix3& m);
BinStream& operator<<(BinStream& out, const Transform& t);
BinStream& operator<<(BinStream& out, const Vtn::Color& color);
BinStream& operator<<(BinStream& out, const Vtn::Rect& rect);
BinStream& operator<<(BinStream& out, const Plane& plane);
BinStream& operator<<(BinStream& out, const Sphere& sphere);
BinStream& operator<<(BinStream& out, const Box& box);

/// A byte that says whether there is a node; then its plane, front subtree and back subtree. A tree
/// deeper than kBSPDepthLimit fails the stream.
BinStream& operator>>(BinStream& in, std::unique_ptr<BSPNode>& tree);
BinStream& operator<<(BinStream& out, const std::unique_ptr<BSPNode>& tree);

template <class T>
BinStream& operator>>(BinStream& in, Key<T>& key) {
  return in >> key.value >> key.frame;
}

template <class T>
BinStream& operator<<(BinStream& out, const Key<T>& key) {
  return out << key.value << key.frame;
}
