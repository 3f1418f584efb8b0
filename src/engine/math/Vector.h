#pragma once

/// Points and directions in two and three dimensions. The world is right-handed: x to the right,
/// y forward, z up. Here and in the rest of math/, an `out` parameter may be one of the inputs.

#include <cmath>

#include "engine/math/Scalar.h"

struct Vector2 {
  float x = 0;
  float y = 0;

  constexpr bool operator==(const Vector2&) const = default;
};

constexpr Vector2 operator+(const Vector2& a, const Vector2& b) { return {a.x + b.x, a.y + b.y}; }
constexpr Vector2 operator-(const Vector2& a, const Vector2& b) { return {a.x - b.x, a.y - b.y}; }
constexpr Vector2 operator-(const Vector2& v) { return {-v.x, -v.y}; }
constexpr Vector2 operator*(const Vector2& v, float s) { return {v.x * s, v.y * s}; }
constexpr Vector2 operator*(float s, const Vector2& v) { return v * s; }
constexpr Vector2 operator/(const Vector2& v, float s) { return {v.x / s, v.y / s}; }
constexpr Vector2& operator+=(Vector2& a, const Vector2& b) { return a = a + b; }
constexpr Vector2& operator-=(Vector2& a, const Vector2& b) { return a = a - b; }
constexpr Vector2& operator*=(Vector2& v, float s) { return v = v * s; }
constexpr Vector2& operator/=(Vector2& v, float s) { return v = v / s; }

constexpr float Dot(const Vector2& a, const Vector2& b) { return a.x * b.x + a.y * b.y; }

/// Positive when b lies counter-clockwise of a.
constexpr float Cross(const Vector2& a, const Vector2& b) { return a.x * b.y - a.y * b.x; }

constexpr float LengthSquared(const Vector2& v) { return Dot(v, v); }
inline float Length(const Vector2& v) { return std::sqrt(LengthSquared(v)); }

/// The zero vector stays zero.
inline Vector2 Normalized(const Vector2& v) {
  const float length = Length(v);
  return length == 0 ? Vector2{} : v / length;
}

constexpr Vector2 Interp(const Vector2& a, const Vector2& b, float t) { return a + t * (b - a); }
constexpr void Interp(const Vector2& a, const Vector2& b, float t, Vector2& out) {
  out = Interp(a, b, t);
}

struct Vector3 {
  float x = 0;
  float y = 0;
  float z = 0;

  constexpr float& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr float operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
  constexpr bool operator==(const Vector3&) const = default;
};

inline constexpr Vector3 kAxisX{1, 0, 0};
inline constexpr Vector3 kAxisY{0, 1, 0};
inline constexpr Vector3 kAxisZ{0, 0, 1};

constexpr Vector3 operator+(const Vector3& a, const Vector3& b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
constexpr Vector3 operator-(const Vector3& a, const Vector3& b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
constexpr Vector3 operator-(const Vector3& v) { return {-v.x, -v.y, -v.z}; }
constexpr Vector3 operator*(const Vector3& v, float s) { return {v.x * s, v.y * s, v.z * s}; }
constexpr Vector3 operator*(float s, const Vector3& v) { return v * s; }
constexpr Vector3 operator/(const Vector3& v, float s) { return {v.x / s, v.y / s, v.z / s}; }
constexpr Vector3& operator+=(Vector3& a, const Vector3& b) { return a = a + b; }
constexpr Vector3& operator-=(Vector3& a, const Vector3& b) { return a = a - b; }
constexpr Vector3& operator*=(Vector3& v, float s) { return v = v * s; }
constexpr Vector3& operator/=(Vector3& v, float s) { return v = v / s; }

constexpr float Dot(const Vector3& a, const Vector3& b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}

constexpr Vector3 Cross(const Vector3& a, const Vector3& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

/// Each component multiplied by its own factor.
constexpr Vector3 Scaled(const Vector3& v, const Vector3& scale) {
  return {v.x * scale.x, v.y * scale.y, v.z * scale.z};
}

constexpr float LengthSquared(const Vector3& v) { return Dot(v, v); }
inline float Length(const Vector3& v) { return std::sqrt(LengthSquared(v)); }
constexpr float DistanceSquared(const Vector3& a, const Vector3& b) { return LengthSquared(b - a); }
inline float Distance(const Vector3& a, const Vector3& b) { return Length(b - a); }

/// The zero vector stays zero.
inline Vector3 Normalized(const Vector3& v) {
  const float length = Length(v);
  return length == 0 ? Vector3{} : v / length;
}
inline void Normalize(const Vector3& v, Vector3& out) { out = Normalized(v); }

/// Exactly a at 0 and exactly b at 1.
constexpr Vector3 Interp(const Vector3& a, const Vector3& b, float t) {
  if (t == 0) return a;
  if (t == 1) return b;
  return a + t * (b - a);
}
constexpr void Interp(const Vector3& a, const Vector3& b, float t, Vector3& out) {
  out = Interp(a, b, t);
}
