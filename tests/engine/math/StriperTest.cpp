#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <set>

#include "engine/math/Rand.h"
#include "engine/math/Striper.h"

namespace {

using Indices = std::vector<uint16_t>;
using Face = std::array<uint16_t, 3>;

/// The same for the three ways of writing a face with one winding.
Face Canonical(uint16_t a, uint16_t b, uint16_t c) {
  return std::min({Face{a, b, c}, Face{b, c, a}, Face{c, a, b}});
}

std::multiset<Face> FacesOf(const Indices& list) {
  std::multiset<Face> faces;
  for (size_t i = 0; i < list.size(); i += 3) {
    faces.insert(Canonical(list[i], list[i + 1], list[i + 2]));
  }
  return faces;
}

std::multiset<Face> FacesOf(const STRIPERRESULT& result) {
  std::multiset<Face> faces;
  const uint16_t* strip = result.indices.data();
  for (const uint32_t length : result.lengths) {
    for (uint32_t i = 0; i + 2 < length; ++i) {
      faces.insert(Canonical(strip[i + i % 2], strip[i + 1 - i % 2], strip[i + 2]));
    }
    strip += length;
  }
  return faces;
}

STRIPERRESULT Strip(const Indices& indices, bool oneSided = true) {
  Striper striper;
  STRIPERRESULT result;
  EXPECT_TRUE(striper.Init({indices, oneSided}));
  striper.Compute(result);
  return result;
}

}  // namespace

TEST(Striper, ARibbonBecomesOneStrip) {
  const STRIPERRESULT result = Strip({1, 2, 0, 1, 3, 2, 2, 3, 4, 5, 4, 3});
  EXPECT_THAT(result.lengths, testing::ElementsAre(6));
  EXPECT_THAT(result.indices, testing::ElementsAre(0, 1, 2, 3, 4, 5));
}

TEST(Striper, KeepsEveryFaceAndItsWindingInAnyTangle) {
  Rand rand;
  Indices indices(900);
  for (uint16_t& index : indices) index = static_cast<uint16_t>(rand.Int(0, 12));
  EXPECT_EQ(FacesOf(Strip(indices)), FacesOf(indices));
}

TEST(Striper, FlipsAFaceOnlyWhenBothSidesAreDrawn) {
  const Indices clashing{0, 1, 2, 1, 2, 3};
  EXPECT_THAT(Strip(clashing, true).lengths, testing::ElementsAre(3, 3));
  EXPECT_THAT(Strip(clashing, false).lengths, testing::ElementsAre(4));
}

TEST(Striper, RefusesAPartialFace) { EXPECT_FALSE(Striper().Init({Indices{0, 1}})); }
