#include "ScriptTest.h"
#include "engine/os/System.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataLoader.h"
#include "engine/system/data/DataMacro.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using DataFileTest = ScriptTest;

constexpr char kEveryKind[] =
    R"((song (name "Say \"Hi\"\n") 'two words' '12' '' -7 0.1 3.0 1e+20 $x [a 1] {f (g)} kDataUnhandled))";

TEST_F(DataFileTest, ReadsTokensAndDirectives) {
  const Case kCases[] = {
      {"1 -2 +3 0x10 0xffffffff", "(1 -2 3 16 -1)"},
      {"1.5 -.5 2. 1e3", "(1.5 -0.5 2.0 1000.0)"},
      {"2nd - 1.2.3 a.b/c don't inf 0x", "(2nd - 1.2.3 a.b/c don't inf 0x)"},
      {"\xEF\xBB\xBF a ; b\r\n c /* d\n */ e;", "(a c e)"},
      {"a(b)\"c;\"{d}[e]", "(a (b) \"c;\" {d} [e])"},
      {"#define PAIR (1 (2)) (PAIR 'PAIR') #undef PAIR PAIR", "((1 (2) PAIR) PAIR)"},
      {"#ifdef TRUE a #else b #endif #ifndef TRUE c #else d #endif", "(a d)"},
      {"#ifdef NO #ifdef TRUE a #else b #endif #else c #endif", "(c)"},
      {"#autorun {set $ran 1} $ran", "($ran)"},
  };
  for (const Case& c : kCases) EXPECT_EQ(Text(DataReadString(c.script)), c.expected);
  EXPECT_EQ(DataVariable("ran"), 1);
}

TEST_F(DataFileTest, BadTextGivesNothingAndNamesItsLine) {
  const Case kCases[] = {
      {"\n(a\n(b)\n", "bad.dta:2: This ( is never closed"},
      {"a\n)", "bad.dta:2: This ) closes nothing"},
      {"{a\n/*\n*/ \"\n\" )", "bad.dta:4: This ) closes the { of line 1"},
      {"\n\"abc\n", "bad.dta:2: A quotation does not end"},
      {"\n/* abc", "bad.dta:2: A comment does not end"},
      {"2147483648", "bad.dta:1: A number is out of range"},
      {"$ x", "bad.dta:1: A name must follow"},
      {"#frob", "bad.dta:1: Unknown directive #frob"},
      {"#define A 1", "bad.dta:1: The directive needs (...)"},
      {"#ifdef TRUE\na", "bad.dta:1: No #endif"},
      {"#ifdef NO\na", "bad.dta:1: No #endif"},
      {"#endif", "bad.dta:1: #endif without #ifdef"},
      {"\n\n#include none.dta", "bad.dta:3: Cannot read none.dta"},
      {"#include loop.dta", "loop.dta:2: bad.dta includes itself"},
      {"\n#autorun {/ 1 0}", "bad.dta:2: Division by zero"},
  };
  mDisc.Write("loop.dta", "\n#include bad.dta");
  for (const Case& c : kCases) {
    mDisc.Write("bad.dta", c.script);
    EXPECT_FALSE(DataReadFile("bad.dta")) << c.script;
    EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr(c.expected)));
  }
}

TEST_F(DataFileTest, NestingAndMacroGrowthAreBounded) {
  EXPECT_FALSE(DataReadString(String(100'000, '(')));
  String deepening = "#define M (x)";
  String doubling = "#define N (x)";
  for (int i = 0; i < 200; ++i) {
    deepening += " #define M ((M))";
    doubling += " #define N (N N)";
  }
  EXPECT_FALSE(DataReadString(deepening));
  EXPECT_EQ(mWarnings.Take("Nested more than"), 2);
  EXPECT_FALSE(DataReadString(doubling));
  EXPECT_EQ(mWarnings.Take("Too much data"), 1);
}

TEST_F(DataFileTest, IncludesStartFromTheIncludingFileAndKeepTheirOwnLines) {
  mDisc.Write("config/top.dta", "(rnd\n #include parts/rnd.dta\n #include_opt none.dta)");
  mDisc.Write("config/parts/rnd.dta", "\n\n(width 640) #include ../height.dta");
  mDisc.Write("config/height.dta", "(height 480)");

  const DataArrayPtr top = DataReadFile("config/top.dta");
  ASSERT_EQ(Text(top), "((rnd (width 640) (height 480)))");
  EXPECT_EQ(top->FindArray("rnd", "width")->File(), "config/parts/rnd.dta");
  EXPECT_EQ(top->FindArray("rnd", "width")->Line(), 3);
}

TEST_F(DataFileTest, AReadingCanListItsFilesAndKeepItsMacrosToItself) {
  mDisc.Write("scenes/lanes.dta", "#define LANES (5) #undef TRUE");
  std::vector<String> included;
  {
    const DataMacroScope macros;
    DataReadText("#include lanes.dta", "scenes/track.dta", DataOrigin::kTrusted, &included);
    EXPECT_EQ(Text(Data("LANES TRUE")), "(5 TRUE)");
  }
  EXPECT_EQ(Text(Data("LANES TRUE")), "(LANES 1)");
  EXPECT_THAT(included, ElementsAre("scenes/lanes.dta"));
}

TEST_F(DataFileTest, MergingFillsGapsAndKeepsExistingValues) {
  mDisc.Write("defaults.dta", "(a 9) (b (c 9) (d 4)) (7 seven) loose");
  EXPECT_EQ(Text(Data("(z 0) (top (a 1) (b (c 3)) #merge defaults.dta)")),
            "((z 0) (top (a 1) (b (c 3) (d 4)) (7 seven)))");
}

TEST_F(DataFileTest, TextFromOutsideLeavesTheProgramAlone) {
  mDisc.Write("secret.dta", "1");
  for (const char* text : {"#include secret.dta", "#merge secret.dta", "#autorun {set $ran 1}"}) {
    EXPECT_FALSE(DataReadString(text, DataOrigin::kOutside));
    EXPECT_EQ(mWarnings.Take("from outside"), 1);
  }
  EXPECT_EQ(DataVariable("ran"), 0);

  const char* redefining = "TRUE #define TRUE (5) TRUE #undef FALSE FALSE";
  EXPECT_EQ(Text(DataReadString(redefining, DataOrigin::kOutside)), "(1 5 FALSE)");
  EXPECT_EQ(Text(Data("TRUE FALSE")), "(1 0)");
}

TEST_F(DataFileTest, TheFirstMacroDefinedNamesANumber) {
  Data("#define kOther (2) #define kPlayZ (2) #define kPlayA (2) #define kPlayNone ()");
  EXPECT_EQ(DataGetMacroByInt(2, "kPlay"), "kPlayZ");
  EXPECT_TRUE(DataGetMacroByInt(3, "kPlay").Null());
}

TEST_F(DataFileTest, WhatIsWrittenLoadsBack) {
  ASSERT_TRUE(DataWriteFile("out.dta", Data(kEveryKind)));
  DataLoader loader(FilePath("out.dta"), kLoadFront);
  TheLoadMgr->PollUntilLoaded(&loader);
  EXPECT_EQ(Text(loader.Data()->Node(0)), kEveryKind);

  EXPECT_FALSE(DataWriteFile("out.dta/inside.dta", Data("1")));
}

TEST_F(DataFileTest, TheBinaryFormIsTypedAndBigEndian) {
  MemStream out;
  out << Data("258 {ab}") << static_cast<DataArray*>(nullptr);
  EXPECT_THAT(out.TakeBytes(), ElementsAre(1, 0, 0, 0, 2,                     // two elements
                                           0, 0, 0, 0, 0, 0, 1, 2,            // an integer
                                           0, 0, 0, 17, 0, 0, 0, 1,           // a command of one
                                           0, 0, 0, 5, 0, 0, 0, 2, 'a', 'b',  // symbol
                                           0));                               // no array
}

TEST_F(DataFileTest, TheBinaryFormReadsBackOnlyWhole) {
  MemStream out;
  out << Data(kEveryKind);
  std::vector<uint8_t> bytes = out.TakeBytes();
  EXPECT_EQ(Text(BufStream(bytes).Get<DataArrayPtr>()->Node(0)), kEveryKind);

  for (size_t i = 0; i < bytes.size(); ++i) {
    BufStream cut(bytes.data(), static_cast<int>(i));
    EXPECT_FALSE(cut.Get<DataArrayPtr>());
    EXPECT_TRUE(cut.Fail());

    bytes[i] ^= 0xff;
    BufStream damaged(bytes);
    const DataArrayPtr read = damaged.Get<DataArrayPtr>();
    EXPECT_EQ(damaged.Fail(), !read) << "byte " << i;
    bytes[i] ^= 0xff;
  }
}

TEST_F(DataFileTest, EndlessNestingFailsTheStream) {
  MemStream stream;
  for (int i = 0; i < 100'000; ++i) stream << kDataArray << int32_t{1};
  stream.Seek(0);
  stream.Get<DataNode>();
  EXPECT_THAT(stream.FailReason(), HasSubstr("too deep"));
}

TEST_F(DataFileTest, OptionsChooseTheConfigurationAndItsMacros) {
  mDisc.Write("other.dta", "\n(sound #ifdef LOUD (volume LEVEL) #endif)");
  OptionInit({"-config", "other.dta", "--define", "LOUD", "--define=LEVEL=11"});
  SystemConfigInit("config/duvi.dta");

  EXPECT_EQ(SystemConfig("sound", "volume")->Int(1), 11);
  EXPECT_EQ(FindSystemConfig("none", "volume"), nullptr);
  EXPECT_EXIT(SystemConfig("sound", "banks"), testing::ExitedWithCode(1),
              "other.dta:2: No entry \\(banks\\) in \\(sound\\)");
}

TEST(SystemTest, AFolderWithoutTheGamesDataIsNamed) {
  EXPECT_EXIT(SystemInit({.arguments = {"--disc", "/nowhere"}}), testing::ExitedWithCode(1),
              "data is not in /nowhere");
}

}  // namespace
