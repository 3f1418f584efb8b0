#include <thread>

#include "engine/system/Hyphenator.h"
#include "engine/system/Locale.h"
#include "engine/system/LogFile.h"
#include "engine/system/Options.h"
#include "support/EngineTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(MakeStringTest, FormatsAsPrintfDoes) {
  EXPECT_EQ(MakeString("%d %5i|%-4d|%05d %+d %.3d", 1, 2, 3, -4, 5, 6),
            "1     2|3   |-0004 +5 006");
  EXPECT_EQ(MakeString("%x %08X %#x %lu", -1, 0xabu, 255, UINT64_MAX),
            "ffffffff 000000AB 0xff 18446744073709551615");
  EXPECT_EQ(MakeString("%f %6.2f %g %.1e", 1.5f, -2.0, 0.25, 1234.0),
            "1.500000  -2.00 0.25 1.2e+03");
  EXPECT_EQ(MakeString("%s %4s %.2s %c 9%%", Symbol("a"), "b", String("cde"), 'f'),
            "a    b cd f 9%");
}

TEST(MakeStringTest, ABadFormatIsHarmless) {
  EXPECT_EQ(MakeString("%s %d %.1f %d", 1, "two", 3, 4.5), "1 two 3.0 4.5");
  EXPECT_EQ(MakeString("%n {} %s %s %", "a"), "%n {} a %s %");
  EXPECT_EQ(MakeString("100% done: %s", "yes"), "100% done: yes");
  EXPECT_LT(MakeString("%99999999999d%.99999999999f", 1, 2.0).size(), 4000u);
}

TEST(StringTest, ComparesWithoutCase) {
  EXPECT_EQ(CompareNoCase("Band", "bAND"), 0);
  EXPECT_LT(CompareNoCase("a", "B"), 0);
  EXPECT_LT(CompareNoCase("ab", "ABC"), 0);
  EXPECT_GT(CompareNoCase("\xE9", "z"), 0);
}

TEST(SymbolTest, ThreadsAgreeOnEachText) {
  std::vector<Symbol> made[2];
  const auto makeSymbols = [](std::vector<Symbol>* symbols) {
    for (int i = 0; i < 20'000; ++i) symbols->emplace_back(MakeString("symbol_%d", i));
  };
  std::thread other(makeSymbols, &made[0]);
  makeSymbols(&made[1]);
  other.join();

  EXPECT_TRUE(made[0] == made[1]);
  EXPECT_EQ(made[0][0].View(), "symbol_0");
  EXPECT_EQ(Symbol(String("a\0b", 3)), Symbol("a"));
  EXPECT_TRUE(Symbol(String("\0b", 2)).Null());
}

TEST(OptionsTest, ReadsSwitchesAndValues) {
  OptionInit({"-fast", "--vsync=0", "--port", "12", "-port=13", "--name"});
  EXPECT_TRUE(OptionBool("fast"));
  EXPECT_FALSE(OptionBool("fas"));
  EXPECT_FALSE(OptionBool("vsync", true));
  EXPECT_THAT(OptionStrs("port"), ElementsAre("12", "13"));
  EXPECT_EQ(OptionInt("port", 0), 13);
  EXPECT_EQ(OptionStr("name", "none"), "none");
  OptionTerminate();
}

TEST(OptionsTest, TellsWhatIsWrongWithThem) {
  const auto mistake = [](std::vector<std::string> arguments) {
    return OptionMistake(arguments,
                         "Usage: x [OPTION]\n  --full     all\n  --width N --disc FOLDER  b\n");
  };
  EXPECT_EQ(mistake({"--full", "-width", "-3", "--disc=--full", "--width=4", "--full=0"}), "");
  EXPECT_EQ(mistake({"--widht", "300"}), "There is no option --widht");
  EXPECT_EQ(mistake({"--disc", "a", "b"}), "There is no option b");
  EXPECT_EQ(mistake({"--width", "3a"}), "3a is not a whole number, which --width needs");
  EXPECT_EQ(mistake({"--width="}), "--width= needs a value");
  EXPECT_EQ(mistake({"--full", "--disc"}), "--disc needs a value");
}

using TextTest = EngineTest;

TEST_F(TextTest, EnglishFillsTheGapsOfALanguage) {
  mDisc.Write("eng/ui.dta", R"((play "Play") (quit "Quit %s"))");
  mDisc.Write("fre/ui.dta", R"((play "Démarrer →") (locale_separator " "))");
  Locale::Terminate();
  Locale::Init(Data(R"(locale (language fre) (files "%s/ui.dta"))"));

  EXPECT_STREQ(Localize("play"), "D\xE9marrer ?");
  EXPECT_EQ(Script("{localize quit Duvi}"), "Quit Duvi");
  EXPECT_STREQ(Localize("unknown", true), "unknown");
  EXPECT_EQ(mWarnings.Take("unknown"), 1);
  EXPECT_EQ(LocalizeSeparatedInt(1234), "1 234");
  EXPECT_EQ(LocalizeOrdinal(1, LocaleGender::kFeminine), "1re");
}

TEST_F(TextTest, NumbersReadAsEnglishByDefault) {
  EXPECT_EQ(LocalizeSeparatedInt(-999), "-999");
  EXPECT_EQ(LocalizeSeparatedInt(INT32_MIN), "-2,147,483,648");
  for (const char* ordinal : {"0th", "1st", "2nd", "3rd", "4th", "11th", "22nd", "113th"}) {
    EXPECT_EQ(LocalizeOrdinal(std::stoi(ordinal)), ordinal);
  }
}

TEST_F(TextTest, ConvertsBetweenLatin1AndUtf8) {
  EXPECT_EQ(ASCIItoUTF8("na\xEFve\xA9"), "naïve©");
  EXPECT_EQ(UTF8toASCII("naïve©"), "na\xEFve\xA9");
  EXPECT_EQ(UTF8toASCII("caf\xE9"), "caf\xE9");
  EXPECT_EQ(UTF8toASCII("“Don’t” – cœur… 東"), "\"Don't\" - coeur... ?");
}

TEST_F(TextTest, HyphenatesWhereTheHighestLevelIsOdd) {
  EXPECT_THAT(Hyphenate("Hyphenation"), IsEmpty());
  for (const char* pattern : {"hy3ph", "he2n", "hena4", "hen5at", "1na", "n2at", "1tio", "o2n"}) {
    TheHyphenator->AddPattern(pattern);
  }
  EXPECT_THAT(Hyphenate("a Hyphenation!"), ElementsAre(3, 7));
  EXPECT_THAT(Hyphenate("Hyphenation", {.minPrefix = 3}), ElementsAre(5));
  EXPECT_THAT(Hyphenate("Hyphenation", {.minSuffix = 6}), ElementsAre(1));
  EXPECT_THAT(Hyphenate("Hyphenation", {.minWord = 12}), IsEmpty());
}

TEST_F(TextTest, ALogTakesTheNextFreeNumber) {
  mUserFolder.Write("net-00.txt", "old");
  LogFile log("net-%02d.txt");
  log.Reset();
  log << "first " << 1;
  log.Reset();
  log.Reset();
  log << "second";

  EXPECT_EQ(mUserFolder.Read("net-00.txt"), "old");
  EXPECT_EQ(mUserFolder.Read("net-01.txt"), "first 1");
  EXPECT_EQ(mUserFolder.Read("net-02.txt"), "second");
}

}  // namespace
