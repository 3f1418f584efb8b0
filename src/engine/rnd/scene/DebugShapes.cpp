#include "engine/rnd/scene/DebugShapes.h"

#include <algorithm>

#include "engine/rnd/Rnd.h"

namespace {

constexpr int kMaxSphereSteps = 36;

/// On the unit sphere, with the poles on the z axis.
Vector3 SpherePoint(float latitude, float longitude) {
  const float ring = FastCos(latitude);
  return {ring * FastCos(longitude), ring * FastSin(longitude), FastSin(latitude)};
}

/// Half a sphere on the x axis of a frame.
struct CigarCap {
  static constexpr int kRings = 3;
  static constexpr int kSides = 6;

  /// Ring 0 is the rim, and ring kRings is the pole.
  Vector3 Point(int ring, int side) const {
    const Vector3 unit =
        ring == kRings ? kAxisZ : SpherePoint(kHalfPi * ring / kRings, kTwoPi * side / kSides);
    return Vector3{rim + direction * radius * unit.z, radius * unit.x, radius * unit.y} * frame;
  }

  Transform frame;
  float radius = 0;
  float rim = 0;
  float direction = 1;
};

}  // namespace

void UtilDrawSphere(const Vector3& center, float radius, const Vtn::Color& color, int steps) {
  const int bands = std::clamp(steps, 1, kMaxSphereSteps);
  const int sides = std::min(2 * bands, kMaxSphereSteps);
  const auto point = [&](int band, int step, int stepsAround) {
    return center + radius * SpherePoint(kPi * band / bands - kHalfPi, kTwoPi * step / stepsAround);
  };
  for (int band = 0; band <= bands; ++band) {
    for (int side = 0; side < sides; ++side) {
      TheRnd->DrawLine(point(band, side, sides), point(band, side + 1, sides), color);
    }
  }
  for (int meridian = 0; meridian < bands; ++meridian) {
    for (int band = 0; band < bands; ++band) {
      TheRnd->DrawLine(point(band, meridian, bands), point(band + 1, meridian, bands), color);
    }
  }
}

void UtilDrawCigar(const Transform& xfm, float radius, float start, float end,
                   const Vtn::Color& color) {
  const Transform frame{Normalized(xfm.m), xfm.v};
  const float stretch = Length(xfm.m.x);
  const CigarCap endCap{frame, radius, end * stretch, 1};
  const CigarCap startCap{frame, radius, start * stretch, -1};
  for (int side = 0; side < CigarCap::kSides; ++side) {
    TheRnd->DrawLine(endCap.Point(0, side), startCap.Point(0, side), color);
  }
  for (int ring = 0; ring < CigarCap::kRings; ++ring) {
    for (int side = 0; side < CigarCap::kSides; ++side) {
      for (const CigarCap* cap : {&endCap, &startCap}) {
        const Vector3 corner = cap->Point(ring, side);
        TheRnd->DrawLine(corner, cap->Point(ring, Mod(side - 1, CigarCap::kSides)), color);
        TheRnd->DrawLine(corner, cap->Point(ring + 1, side), color);
      }
    }
  }
}

void UtilDrawBox(const Transform& xfm, const Box& box, const Vtn::Color& color) {
  // A corner's number has a bit for each axis on which it is at the maximum.
  constexpr int kCorners = 8;
  const auto corner = [&](int bits) {
    return Vector3{(bits & 1 ? box.max : box.min).x, (bits & 2 ? box.max : box.min).y,
                   (bits & 4 ? box.max : box.min).z} *
           xfm;
  };
  for (int bits = 0; bits < kCorners; ++bits) {
    for (int axis : {1, 2, 4}) {
      if (!(bits & axis)) TheRnd->DrawLine(corner(bits), corner(bits | axis), color);
    }
  }
}

void UtilDrawAxes(const Transform& xfm, float length, const Vtn::Color& color) {
  TheRnd->DrawLine(xfm.v, xfm.v + xfm.m.x * length, {color.r, 0, 0, 1});
  TheRnd->DrawLine(xfm.v, xfm.v + xfm.m.y * length, {0, color.g, 0, 1});
  TheRnd->DrawLine(xfm.v, xfm.v + xfm.m.z * length, {0, 0, color.b, 1});
}
