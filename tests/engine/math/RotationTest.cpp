#include "engine/math/Near.h"
#include "engine/math/Rotation.h"

using Vtn::Matrix3;
using Vtn::Quat;

namespace {

// With the half turns, every component of a quaternion is the largest in some case.
constexpr Vector3 kAngles[] = {{0.3f, -0.7f, 1.1f}, {-1.2f, 2.5f, -3},  {0.1f, 3.1f, 3},
                               {0.1f, 3.1f, 0.2f},  {0.1f, 0.2f, 3.1f}, {0, 0, 0}};

}  // namespace

TEST(Rotation, EulerAnglesTurnCounterClockwiseWithRollFirstAndHeadingLast) {
  EXPECT_THAT(kAxisY * MakeRotMatrix(Vector3{kHalfPi, 0, 0}), Near(kAxisZ));
  EXPECT_THAT(kAxisZ * MakeRotMatrix(Vector3{0, kHalfPi, 0}), Near(kAxisX));
  EXPECT_THAT(kAxisX * MakeRotMatrix(Vector3{0, 0, kHalfPi}, true), Near(kAxisY));

  Matrix3 m = MakeRotMatrix(Vector3{0, -0.7f, 0});
  RotateAboutX(m, 0.3f, m);
  RotateAboutZ(m, 1.1f, m);
  EXPECT_THAT(MakeRotMatrix(Vector3{0.3f, -0.7f, 1.1f}), Near(m));
}

TEST(Rotation, AnglesMatricesAndQuaternionsAgree) {
  for (const Vector3& angles : kAngles) {
    const Matrix3 m = MakeRotMatrix(angles);
    EXPECT_THAT(MakeEuler(m), Near(angles));
    EXPECT_THAT(MakeRotMatrix(Quat::FromEuler(angles)), Near(m));
    EXPECT_THAT(MakeRotMatrix(Quat::FromMatrix(m)), Near(m));
  }
  EXPECT_EQ(MakeRotMatrix(Quat{0, 0, 0, 0}), Matrix3{});
}

TEST(Rotation, AnglesOfAVerticalViewStillRebuildIt) {
  for (const float pitch : {kHalfPi, -kHalfPi}) {
    const Matrix3 m = MakeRotMatrix(Vector3{pitch, 0.4f, 1});
    EXPECT_THAT(MakeRotMatrix(MakeEuler(m)), Near(m));
  }
}

TEST(Rotation, SplitsIntoAnglesAndAScaleThatCarriesAnyMirroring) {
  Vector3 angles, scale;
  MakeEulerScale(Scaled(MakeRotMatrix(kAngles[0]), {2, 3, -4}), angles, scale);
  EXPECT_THAT(angles, Near(kAngles[0]));
  EXPECT_THAT(scale, Near(Vector3{2, 3, -4}));
}

TEST(Rotation, TurnsOneDirectionOntoAnother) {
  const Vector3 a{1, 2, 3};
  const Vector3 b{-8, 1, 4};
  EXPECT_THAT(Normalized(a * MakeRotQuat(a, b)), Near(Normalized(b)));
  EXPECT_EQ(MakeRotQuat(kAxisX, -kAxisX), (Quat{0, 0, 1, 0}));
  EXPECT_EQ(MakeRotQuat(a, {}), (Quat{0, 0, 1, 0}));

  Quat q;
  MakeRotQuatUnitX(Normalized(b), q);
  EXPECT_THAT(Normalized(b) * q, Near(kAxisX));
}

TEST(Rotation, BlendsAlongTheShorterArc) {
  const Quat quarter = Quat::FromAxisAngle(kAxisZ, kHalfPi);
  const Matrix3 eighth = MakeRotMatrix(Vector3{0, 0, kPi / 4});
  EXPECT_THAT(MakeRotMatrix(Interp(Quat{}, -quarter, 0.5f)), Near(eighth));
  EXPECT_EQ(Interp(Quat{}, -quarter, 1), -quarter);
  EXPECT_THAT(Interp(Matrix3{}, MakeRotMatrix(quarter), 0.5f), Near(eighth));

  Quat half;
  IdentityInterp(-quarter, 0.5f, half);
  EXPECT_THAT(MakeRotMatrix(half), Near(eighth));
  EXPECT_LT(half.w, 0);
}

TEST(Rotation, IsMadeOrthonormalOrUprightAroundItsForwardAxis) {
  Matrix3 m{{9, 9, 9}, {-3, 0, 0}, {1, 0, 2}};
  Normalize(m, m);
  EXPECT_THAT(m, Near(Matrix3{kAxisY, -kAxisX, kAxisZ}));

  m = MakeRotMatrix(kAngles[0]);
  MakeVertical(m);
  EXPECT_THAT(m, Near(MakeRotMatrix(Vector3{0, 0, kAngles[0].z})));
}

TEST(Transform, AppliesTheFirstThenTheSecondEvenInPlace) {
  const Transform child{.v = {1, 0, 0}};
  Transform parent{MakeRotMatrix(Vector3{0, 0, kHalfPi}), {0, 0, 5}};
  Multiply(child, parent, parent);
  EXPECT_THAT(kAxisY * parent, Near(Vector3{-1, 1, 5}));
}

TEST(Transform, InversesUndoScaleAndShear) {
  Transform t{Scaled(MakeRotMatrix(kAngles[0]), {2, 3, 4}), {5, 6, 7}};
  EXPECT_THAT(t * FastInverse(t), Near(Transform{}));
  t.m.x += t.m.y;
  EXPECT_THAT(t * Inverse(t), Near(Transform{}));
  EXPECT_EQ(Inverse(Matrix3{kAxisX, kAxisX, kAxisZ}), (Matrix3{{}, {}, {}}));
}

TEST(Transform, LooksAtATarget) {
  Transform t{.v = {1, 1, 1}};
  t.LookAt({6, 1, 1}, kAxisZ);
  EXPECT_THAT(t, Near(Transform{{-kAxisY, kAxisX, kAxisZ}, {1, 1, 1}}));
}
