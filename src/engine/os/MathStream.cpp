#include "engine/os/MathStream.h"

#include "engine/math/BSPTree.h"

namespace {

std::unique_ptr<BSPNode> ReadTree(BinStream& in, int depth) {
  if (!in.Get<bool>()) return nullptr;
  if (depth >= kBSPDepthLimit) {
    in.SetFailed("collision tree is too deep");
    return nullptr;
  }
  auto node = std::make_unique<BSPNode>();
  in >> node->plane;
  node->front = ReadTree(in, depth + 1);
  node->back = ReadTree(in, depth + 1);
  return node;
}

}  // namespace

BinStream& operator>>(BinStream& in, Vector2& v) { return in >> v.x >> v.y; }

BinStream& operator>>(BinStream& in, Vector3& v) { return in >> v.x >> v.y >> v.z; }

BinStream& operator>>(BinStream& in, Vtn::Quat& q) { return in >> q.x >> q.y >> q.z >> q.w; }

BinStream& operator>>(BinStream& in, Vtn::Matrix3& m) { return in >> m.x >> m.y >> m.z; }

BinStream& operator>>(BinStream& in, Transform& t) { return in >> t.m >> t.v; }

BinStream& operator>>(BinStream& in, Vtn::Color& color) {
  return in >> color.r >> color.g >> color.b >> color.a;
}

BinStream& operator>>(BinStream& in, Vtn::Rect& rect) {
  return in >> rect.x >> rect.y >> rect.w >> rect.h;
}

BinStream& operator>>(BinStream& in, Plane& plane) {
  return in >> plane.a >> plane.b >> plane.c >> plane.d;
}

BinStream& operator>>(BinStream& in, Sphere& sphere) {
  return in >> sphere.center >> sphere.radius;
}

BinStream& operator>>(BinStream& in, Box& box) { return in >> box.min >> box.max; }

BinStream& operator>>(BinStream& in, std::unique_ptr<BSPNode>& tree) {
  tree = ReadTree(in, 0);
  return in;
}

BinStream& operator<<(BinStream& out, const Vector2& v) { return out << v.x << v.y; }

BinStream& operator<<(BinStream& out, const Vector3& v) { return out << v.x << v.y << v.z; }

BinStream& operator<<(BinStream& out, const Vtn::Quat& q) {
  return out << q.x << q.y << q.z << q.w;
}

BinStream& operator<<(BinStream& out, const Vtn::Matrix3& m) { return out << m.x << m.y << m.z; }

BinStream& operator<<(BinStream& out, const Transform& t) { return out << t.m << t.v; }

BinStream& operator<<(BinStream& out, const Vtn::Color& color) {
  return out << color.r << color.g << color.b << color.a;
}

BinStream& operator<<(BinStream& out, const Vtn::Rect& rect) {
  return out << rect.x << rect.y << rect.w << rect.h;
}

BinStream& operator<<(BinStream& out, const Plane& plane) {
  return out << plane.a << plane.b << plane.c << plane.d;
}

BinStream& operator<<(BinStream& out, const Sphere& sphere) {
  return out << sphere.center << sphere.radius;
}

BinStream& operator<<(BinStream& out, const Box& box) { return out << box.min << box.max; }

BinStream& operator<<(BinStream& out, const std::unique_ptr<BSPNode>& tree) {
  out << (tree != nullptr);
  return tree ? out << tree->plane << tree->front << tree->back : out;
}
