#include "middleware/rmc/Codec.h"
#include "middleware/rmc/ProductInfo.h"
#include "middleware/support/Wire.h"

namespace Dideze {
namespace {

using CodecTest = MiddlewareTest;

struct Score {
  String name;
  uint16_t points = 0;
  static constexpr std::tuple kFields{&Score::name, &Score::points};
};

TEST_F(CodecTest, WritesEachTypeInItsWireForm) {
  const Bytes three{7, 8, 9};
  qBuffer bytes(three.size());
  bytes.push_back(three);
  EXPECT_EQ(Encoded(String("abc")), (Bytes{4, 0, 'a', 'b', 'c', 0}));
  EXPECT_EQ(Encoded(String("")), (Bytes{1, 0, 0}));
  EXPECT_EQ(Encoded(String(nullptr)), (Bytes{0, 0}));
  EXPECT_EQ(Encoded(bytes), (Bytes{3, 0, 7, 8, 9}));
  EXPECT_EQ(Encoded(Buffer(three)), (Bytes{3, 0, 0, 0, 7, 8, 9}));
  EXPECT_EQ(Encoded(BufferTail{Buffer(three)}), three);
  EXPECT_EQ(Encoded(Result::kNotImplemented), (Bytes{2, 0, 1, 0x80}));
  EXPECT_EQ(Encoded(std::list<Score>{{"a", 258}}), (Bytes{1, 0, 0, 0, 2, 0, 'a', 0, 2, 1}));
}

TEST_F(CodecTest, CountsBeyondTheMessageFailIt) {
  mLog.Allow("limit is exceeded");
  String text = "kept";
  EXPECT_FALSE(Decode({4, 0, 'a', 'b'}, text));
  EXPECT_EQ(text, "kept");
  std::list<uint16_t> list;
  EXPECT_FALSE(Decode({255, 255, 255, 255, 5, 0}, list));
  EXPECT_THAT(list, testing::ElementsAre(5));
  Buffer buffer;
  EXPECT_FALSE(Decode({255, 255, 255, 255, 5}, buffer));
  EXPECT_EQ(buffer.GetContentSize(), 0u);
}

TEST_F(CodecTest, LatinTextsTravelAsUtf8PaddedToTwiceTheirLength) {
  const String tooLongToPad(std::string(40000, 'x'));
  String text, longText;
  String::s_uiDefaultStringEncoding = String::kLatin1;
  const Bytes wire = Encoded(String("a\xE9"));
  EXPECT_TRUE(Decode(wire, text));
  EXPECT_TRUE(Decode(Encoded(tooLongToPad), longText));
  String::s_uiDefaultStringEncoding = String::kUtf8;
  EXPECT_EQ(wire, (Bytes{5, 0, 'a', 0xC3, 0xA9, 0, 0}));
  EXPECT_EQ(text, "a\xE9");
  EXPECT_EQ(longText.GetLength(), tooLongToPad.GetLength());
}

TEST_F(CodecTest, Utf8TextsKeepTheirSizeOnALatinConnection) {
  Core::s_oConnectionEncoding.SetValue(String::kLatin1);
  const Bytes wire = Encoded(String("a\xC3\xA9"));
  Core::s_oConnectionEncoding.SetValue(String::kUtf8);
  EXPECT_EQ(wire, (Bytes{4, 0, 'a', 0xE9, 0, 0}));
}

TEST(ProductInfoTest, FindsTheOldestRecordOfTheLowestID) {
  struct Product : ProductInfo {
    using ProductInfo::ProductInfo;
    const char* GetProductConfigName() const override { return ""; }
  };
  Product second(std::string(200, 'x').c_str(), 2);
  VuvUProductInfo first;
  Product later(nullptr, 1);
  EXPECT_EQ(second.GetName().GetLength(), 127u);
  EXPECT_EQ(ProductInfo::FindInstance(1), &first);
  EXPECT_EQ(ProductInfo::FindPreferedInstance(2), &second);
  EXPECT_EQ(ProductInfo::FindPreferedInstance(7), &first);
  EXPECT_EQ(first.GetVersion(), 0x00110000u);
  EXPECT_EQ(first.GetBuild(), 0x07100FA1u);
  EXPECT_EQ(first.GetLongDescription(), "Version 2008.7 (Build 1808.4001, Ansi, Release)");
}

}  // namespace
}  // namespace Dideze
