#pragma once

// Converts the engine's values to those of the graphics layer.

#include <algorithm>

#include "engine/math/Color.h"
#include "engine/math/Rect.h"
#include "engine/math/Transform.h"
#include "platform/gpu/Types.h"

namespace gpu = platform::gpu;

/// Saturates at 0 and 255.
inline uint8_t TruncateToByte(float value) { return static_cast<uint8_t>(Limit(value, 0, 255)); }

/// A half is 128, and one is 255.
inline uint8_t ToByte(float component) { return TruncateToByte(component * 256); }

inline gpu::Color ToGpu(const Vtn::Color& c) {
  return {ToByte(c.r), ToByte(c.g), ToByte(c.b), ToByte(c.a)};
}
constexpr gpu::Rect ToGpu(const Vtn::Rect& r) { return {r.x, r.y, r.w, r.h}; }
constexpr std::array<float, 3> ToGpu(const Vector3& v) { return {v.x, v.y, v.z}; }
constexpr Vector3 ToVector(const std::array<float, 3>& v) { return {v[0], v[1], v[2]}; }

/// The engine multiplies rows by matrices; the graphics layer multiplies matrices by columns.
constexpr gpu::Matrix34 MakeWiiMtx(const Transform& t) {
  return {{{t.m.x.x, t.m.y.x, t.m.z.x, t.v.x},
           {t.m.x.y, t.m.y.y, t.m.z.y, t.v.y},
           {t.m.x.z, t.m.y.z, t.m.z.z, t.v.z}}};
}

/// A matrix for (u, v, 1, 1). With `centred` it turns and scales about the middle of the texture.
constexpr gpu::Matrix34 MakeWiiMtxTex(const Transform& t, bool centred) {
  gpu::Matrix34 m{{{t.m.x.x, -t.m.y.x, t.v.x, 0}, {-t.m.x.y, t.m.y.y, t.v.y, 0}, {0, 0, t.v.z, 0}}};
  if (centred) {
    const float u = -t.v.x - 0.5f;
    const float v = t.v.y - 0.5f;
    m[0][2] = 0.5f + u * m[0][0] + v * m[0][1];
    m[1][2] = 0.5f + u * m[1][0] + v * m[1][1];
    m[2][2] = 1;
  }
  return m;
}
