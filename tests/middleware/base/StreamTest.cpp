#include "middleware/base/BitStream.h"
#include "middleware/base/ByteStream.h"
#include "middleware/base/SystemError.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using StreamTest = MiddlewareTest;

TEST(BufferTest, GrowsByDoublingAndMayAppendItself) {
  Buffer buffer(4);
  buffer.AppendData(Bytes{1, 2, 3});
  buffer += buffer;
  EXPECT_EQ(BytesOf(buffer), (Bytes{1, 2, 3, 1, 2, 3}));
  buffer.AppendData("\x09", 1, 12);
  EXPECT_EQ(buffer.GetContentSize(), 13u);
  EXPECT_EQ(buffer.GetSize(), 16u);
  buffer.Resize(2);
  buffer[2] = 7;
  EXPECT_EQ(BytesOf(buffer), (Bytes{1, 2, 7}));
}

TEST(BufferTest, RefusesToCopyFromBeyondItsContent) {
  const Buffer buffer(Bytes{1, 2, 3});
  Bytes out(2);
  EXPECT_FALSE(buffer.CopyContent(out.data(), 2, 2));
  EXPECT_FALSE(buffer.CopyContent(out.data(), 2, 0xFFFFFFFF));
  EXPECT_EQ(SystemError::GetLast(), 0xE0000019);
  EXPECT_TRUE(buffer.CopyContent(out.data(), 2, 1));
  EXPECT_EQ(out, (Bytes{2, 3}));
}

TEST(BufferTest, ChecksumAddsWordsBeforeFoldingToAByte) {
  const std::pair<Bytes, uint8_t> cases[] = {{{}, 0},
                                             {{'a', 'b', 'c'}, 0x26},
                                             {{'a', 'b', 'c', 'd'}, 0x8A},
                                             {{1, 2, 3, 4, 5}, 15},
                                             {{0xFF, 0, 0, 0, 0xFF, 0, 0, 0}, 0xFF}};
  for (const auto& [bytes, sum] : cases) {
    Buffer buffer(bytes);
    buffer.AppendCheckSum(3);
    EXPECT_EQ(buffer.GetCheckSum(), static_cast<uint8_t>(sum + 3));
    EXPECT_TRUE(buffer.IsCheckSumValid(3));
    EXPECT_FALSE(buffer.IsCheckSumValid(4));
    buffer.StripCheckSum();
    EXPECT_EQ(BytesOf(buffer), bytes);
  }
  EXPECT_FALSE(Buffer().IsCheckSumValid(0));
}

TEST_F(StreamTest, ValuesAreLittleEndian) {
  ByteStream stream;
  stream << uint32_t{0x80010002} << true << 1.0f << Time(0x0102) << int16_t{-2};
  EXPECT_EQ(BytesOf(*stream.GetBuffer()),
            (Bytes{2, 0, 1, 0x80, 1, 0, 0, 0x80, 0x3F, 2, 1, 0, 0, 0, 0, 0, 0, 0xFE, 0xFF}));
  EXPECT_EQ(stream.Get<uint32_t>(), 0x80010002);
  EXPECT_TRUE(stream.Get<bool>());
  EXPECT_EQ(stream.Get<float>(), 1.0f);
  EXPECT_EQ(stream.Get<Time>(), Time(0x0102));
  EXPECT_EQ(stream.Get<int16_t>(), -2);
  EXPECT_FALSE(stream.HasError());
}

TEST_F(StreamTest, AShortReadTakesTheRestAndFailsTheStream) {
  ByteStream stream(BufferOf({1, 2, 3}));
  EXPECT_FALSE(stream.SetPosition(4));
  EXPECT_TRUE(stream.SetPosition(1));
  Bytes out(4, 9);
  EXPECT_FALSE(stream.ExtractRaw(out.data(), 4));
  EXPECT_EQ(out, (Bytes{2, 3, 0, 0}));
  EXPECT_THAT(mLog.Take(), ElementsAre("(Error) ByteStream limit is exceeded by request of 4 "
                                       "bytes. Length:3 Position: 1"));
  mLog.Allow("limit is exceeded");
  Time time(5);
  stream >> time;
  EXPECT_EQ(time, Time(5));
  EXPECT_TRUE(stream.HasError());
}

TEST_F(StreamTest, StringsCarryACountThatIncludesTheTerminator) {
  ByteStream stream;
  EXPECT_FALSE(stream.AppendString(nullptr));
  EXPECT_TRUE(stream.AppendString("abc", 4));
  EXPECT_EQ(BytesOf(*stream.GetBuffer()), (Bytes{4, 0, 'a', 'b', 'c', 0}));
  EXPECT_TRUE(stream.AppendString(std::string(65534, 'x')));
  EXPECT_FALSE(stream.HasError());
  EXPECT_FALSE(stream.AppendString(std::string(65535, 'x')));
  EXPECT_FALSE(stream.AppendString("abc", 3));
  EXPECT_TRUE(stream.HasError());
  EXPECT_EQ(stream.GetLength(), 6u + 2 + 65535);
}

TEST_F(StreamTest, ReceivedStringsAreCutAndTerminated) {
  const struct {
    Bytes bytes;
    uint32_t maxLength;
    const char* text;
    bool succeeds, failsStream;
  } cases[] = {{{4, 0, 'a', 'b', 'c', 0}, 4, "abc", true, false},
               {{4, 0, 'a', 'b', 'c', 0}, 3, "ab", false, true},
               {{3, 0, 'a', 'b', 'c'}, 8, "ab", true, false},
               {{9, 0, 'a', 'b'}, 16, "ab", false, true},
               {{0, 0}, 8, "before", false, false}};
  mLog.Allow("limit is exceeded");
  for (const auto& test : cases) {
    ByteStream stream(BufferOf(test.bytes));
    String text = "before";
    EXPECT_EQ(stream.ExtractString(&text, test.maxLength), test.succeeds);
    EXPECT_EQ(text.Str(), test.text);
    EXPECT_EQ(stream.HasError(), test.failsStream);
    EXPECT_EQ(stream.GetRemaining(), 0u);
  }
}

TEST(BitStreamTest, PacksTheMostSignificantBitFirst) {
  BitStream stream;
  stream.AppendRaw("\xBF", 3);
  stream << uint8_t{0xFF};
  EXPECT_EQ(BytesOf(*stream.GetBuffer()), (Bytes{0xBF, 0xE0}));
  EXPECT_EQ(stream.GetLength(), 11u);

  stream.SetPosition(0);
  uint8_t byte = 0xFF;
  EXPECT_TRUE(stream.ExtractRaw(&byte, 3));
  EXPECT_EQ(byte, 0xA0);
  stream >> byte;
  EXPECT_EQ(byte, 0xFF);
  EXPECT_FALSE(stream.ExtractRaw(&byte, 1));
  EXPECT_TRUE(stream.HasError());
}

TEST(BitStreamTest, ABufferLargerThanTheRestLeavesTheTargetAlone) {
  BitStream stream;
  stream << Buffer(Bytes{7, 8}) << uint32_t{0x20000001} << uint8_t{1};
  stream.SetPosition(0);
  Buffer target;
  stream >> target;
  EXPECT_FALSE(stream.HasError());
  stream >> target;
  EXPECT_TRUE(stream.HasError());
  EXPECT_EQ(BytesOf(target), (Bytes{7, 8}));
}

}  // namespace
}  // namespace Dideze
