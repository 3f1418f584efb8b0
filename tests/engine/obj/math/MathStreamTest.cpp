#include <gtest/gtest.h>

#include "engine/math/BSPTree.h"
#include "engine/os/MathStream.h"
#include "engine/os/stream/MemStream.h"

namespace {

/// Expects `value` to be stored as the floats 1, 2, 3 and so on.
template <class T>
void ExpectCountsUp(const T& value, int floats) {
  MemStream stored;
  for (int i = 1; i <= floats; ++i) stored << static_cast<float>(i);
  stored.Seek(0);
  EXPECT_TRUE(stored.Get<T>() == value);

  MemStream written;
  written << value;
  EXPECT_EQ(written.TakeBytes(), stored.TakeBytes());
}

}  // namespace

TEST(MathStream, ValuesAreTheirFloatsInOrder) {
  ExpectCountsUp(Vector2{1, 2}, 2);
  ExpectCountsUp(Vtn::Quat{1, 2, 3, 4}, 4);
  ExpectCountsUp(Vtn::Color{1, 2, 3, 4}, 4);
  ExpectCountsUp(Vtn::Rect{1, 2, 3, 4}, 4);
  ExpectCountsUp(Plane{1, 2, 3, 4}, 4);
  ExpectCountsUp(Sphere{{1, 2, 3}, 4}, 4);
  ExpectCountsUp(Box{{1, 2, 3}, {4, 5, 6}}, 6);
  ExpectCountsUp(Transform{{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}, {10, 11, 12}}, 12);
}

TEST(MathStream, AKeyListIsACountAndEachValueWithItsFrame) {
  MemStream stream;
  stream << int32_t{1} << 1.0f << 2.0f << 30.0f << int32_t{1} << uint8_t{7} << 40.0f;
  stream.Seek(0);
  Keys<Vector2> points(5);
  Keys<bool> switches;
  stream >> points >> switches;
  ASSERT_EQ(points.size(), 1u);
  EXPECT_EQ(points[0].value, (Vector2{1, 2}));
  EXPECT_EQ(points[0].frame, 30);
  EXPECT_TRUE(switches.at(0).value);
  EXPECT_EQ(switches[0].frame, 40);
}

TEST(MathStream, AnImpossibleKeyCountFailsTheStream) {
  for (const int32_t count : {-1, 2, INT32_MAX}) {
    MemStream stream;
    stream << count << 1.0f << 2.0f;
    stream.Seek(0);
    EXPECT_LE(stream.Get<Keys<float>>().size(), 2u);
    EXPECT_TRUE(stream.Fail()) << count;
  }
}

TEST(MathStream, ATreeIsStoredFrontFirst) {
  MemStream stored;
  stored << true << Plane{1, 0, 0, 0} << false << true << Plane{0, 1, 0, 0} << false << false;
  stored.Seek(0);
  const auto tree = stored.Get<std::unique_ptr<BSPNode>>();
  ASSERT_TRUE(tree && tree->back);
  EXPECT_FALSE(tree->front);
  EXPECT_EQ(tree->back->plane, (Plane{0, 1, 0, 0}));

  MemStream written;
  written << tree;
  EXPECT_EQ(written.TakeBytes(), stored.TakeBytes());
}

TEST(MathStream, AnEndlessTreeFailsTheStream) {
  MemStream stream(std::vector<uint8_t>(10'000'000, 1));
  stream.Get<std::unique_ptr<BSPNode>>();
  EXPECT_EQ(stream.FailReason(), "collision tree is too deep");
}
