#include "middleware/base/StringConversion.h"
#include "middleware/base/StringStream.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/StackTracer.h"
#include "middleware/base/threads/ThreadVariable.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using TextTest = MiddlewareTest;

TEST_F(TextTest, ANullStringReadsAsEmpty) {
  const String null(nullptr);
  EXPECT_EQ(null, String());
  EXPECT_LT(null, "a");
  EXPECT_LT(String("z"), "\xE9");
  EXPECT_EQ(String("ab") + null + "cd", "abcd");
  EXPECT_EQ(String::Formatted("%5000d", 1).GetLength(), 5000u);
}

TEST_F(TextTest, AStreamWritesNumbersInItsMode) {
  StringStream text;
  text << hex << 255 << ' ' << -1 << dec << ' ' << uint8_t{255} << ' ' << Time(7) << ' '
       << static_cast<const void*>(nullptr) << ' ' << String(nullptr);
  EXPECT_EQ(text.Str(), "0xff 0xffffffff 255 7 0x0 (null)");
}

TEST_F(TextTest, ConversionsStayWithinBothTexts) {
  using Convert = StringConversion;
  EXPECT_EQ(Convert::TToUtf8("A\xE9"), "A\xC3\xA9");
  EXPECT_EQ(Convert::TToUtf8("A\xE9", 3), "A");
  EXPECT_EQ(Convert::Utf8ToT("A\xC3\xA9"), "A\xE9");
  EXPECT_EQ(Convert::Utf8ToT("abcdef", 4), "abc");
  EXPECT_EQ(Convert::Utf8ToT({"A\xC3\0secret", 9}), "A");
  EXPECT_EQ(Convert::Char8_2T("abcdef", 3), "ab");
  EXPECT_EQ(Convert::Utf8ToT("\xC3\xA9\xE2\x82\xACz"), "\xE9");
  EXPECT_THAT(mLog.Take(), ElementsAre("Utf8ToLatin1: Index of bad character 1, char = 0xe2"));

  Bytes bytes(2);
  EXPECT_FALSE(Convert::StringToHex("0A1", bytes));
  EXPECT_TRUE(Convert::StringToHex("0A1F", bytes));
  EXPECT_EQ(bytes, (Bytes{0x0A, 0x1F}));
}

TEST_F(TextTest, AnEncodedTextIsPaddedWithZeros) {
  StringConverter converter;
  converter.Encode("an earlier secret");
  converter.Encode("ab\xE9");
  EXPECT_EQ(std::string(converter.GetBuffer(), converter.GetBufferSize()),
            std::string("ab\xC3\xA9\0\0\0", 7));
  EXPECT_EQ(converter.Decode(), "ab\xE9");
}

TEST_F(TextTest, EventsAreFilteredPrefixedAndCut) {
  _QLOG(EventLog::Debug, "hidden");
  _QLOG(EventLog::Warning, "%d", 3);
  _QLOG(EventLog::Always, "bare");
  EXPECT_THAT(mLog.Take(), ElementsAre("(Warning) 3", "bare"));

  _QLOG(EventLog::Info, "%s", std::string(9000, 'x').c_str());
  EXPECT_EQ(mLog.Take().at(0).size(), 4094u);
}

TEST_F(TextTest, PrefixesFormOneGroupBeforeTheIndent) {
  OutputFormat format;
  format.Show(OutputFormat::kThread, true);
  EXPECT_EQ(format.StartLine("Info"), String::Formatted("(Info|%x) ", GetCurrentThreadID()).Str());

  format.Show(OutputFormat::kThread, false);
  format.Show(OutputFormat::kConnectionID, true);
  format.ShowLocalStationHandle(true);
  format.IncreaseIndent(30);
  OutputFormat::s_pfStationHandleResolver = +[]() -> uint32_t { return 0xAB; };
  EXPECT_EQ(format.StartLine(nullptr), "(S:ab|CID:unknown) " + std::string(25, ' '));
  OutputFormat::s_pfStationHandleResolver = nullptr;
  format.DecreaseIndent(40);
  EXPECT_EQ(format.StartLine(nullptr), "(S:unknown|CID:unknown) ");
}

TEST_F(TextTest, ErrorsHaveTheTextsOfTheirFacility) {
  static constexpr const char* kTexts[] = {"Zero", "One"};
  const ErrorDescriptionTable table(kTexts, 2);
  const std::pair<uint32_t, const char*> cases[] = {{0xE000000C, "Timeout occured"},
                                                    {0xE000001A, "Invalid wait"},
                                                    {0xE000001C, "Operation denied"},
                                                    {0xE0020001, "One"},
                                                    {0xE0100000, "The facade is not initialized"},
                                                    {2, "No such file or directory"},
                                                    {0xE0020002, ""},
                                                    {0xE0010000, ""},
                                                    {0xEFFF0000, ""}};
  for (const auto& [code, text] : cases) EXPECT_EQ(SystemError::GetErrorString(code).Str(), text);
}

TEST_F(TextTest, TheOldestActivityIsOverwritten) {
  StackTracer tracer;
  for (int i = 1; i <= 41; ++i) tracer.AddActivity(std::to_string(i));
  EXPECT_THAT(tracer.GetActivities()[0].Str(), EndsWith(": 41"));
  EXPECT_THAT(tracer.GetActivities()[1].Str(), EndsWith(": 2"));
}

}  // namespace
}  // namespace Dideze
