#pragma once

#include "engine/math/Vector.h"
#include "engine/system/MakeString.h"

/// The source of a mesh that faces the default camera and shows the whole of its texture.
struct Quad {
  const char* name = "quad.mesh";
  const char* mat = "quad.mat";
  Vector3 centre;
  float side = 8;
  const char* vertexColor = "1 1 1 1";
  const char* fields = "";

  operator String() const {
    String verts;
    for (const Vector2 uv : {Vector2{0, 0}, {0, 1}, {1, 1}, {1, 0}}) {
      verts += MakeString("((%f 0 %f) (0 -1 0) (%s) (%f %f))", (uv.x - 0.5f) * side,
                          (0.5f - uv.y) * side, vertexColor, uv.x, uv.y);
    }
    return MakeString(R"((Mesh "%s" (mat "%s") (local (pos %f %f %f)) (verts %s)
                                    (faces (0 1 2) (0 2 3)) (patches 2) %s))",
                      name, mat, centre.x, centre.y, centre.z, verts, fields);
  }
};

inline String operator+(std::string_view source, const Quad& quad) {
  return MakeString("%s %s", source, String(quad));
}

/// How far the default camera stands from the plane y = 0.
inline constexpr float kCameraDistance = 28.97f;
