#include <gmock/gmock.h>

#include "engine/os/stream/MemStream.h"
#include "engine/system/VtGuid.h"

namespace {

TEST(VtGuidTest, StreamsAsARevisionAndFourWords) {
  MemStream stream;
  stream << VtGuid(2, 3, 4, 0x0506);
  stream.Seek(0);
  EXPECT_EQ(stream.Get<VtGuid>().ToString(), "00000002000000030000000400000506");
  EXPECT_THAT(stream.TakeBytes(),
              testing::ElementsAre(0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0, 4, 0, 0, 5, 6));
  EXPECT_TRUE(VtGuid::Generate() != VtGuid::Generate());
}

}  // namespace
