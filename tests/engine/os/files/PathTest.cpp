#include "engine/os/file/FilePath.h"
#include "engine/os/stream/MemStream.h"
#include "support/EngineTest.h"

using namespace std::string_view_literals;

TEST(Path, SplitsIntoFolderNameBaseAndExtension) {
  const struct {
    const char *path, *folder, *name, *base, *ext;
  } kCases[] = {
      {"ui/art/logo.v2.png", "ui/art", "logo.v2.png", "logo.v2", "png"},
      {"logo", ".", "logo", "logo", ""},
      {"/logo.png", "/", "logo.png", "logo", "png"},
      {"a.b\\logo", "a.b", "logo", "logo", ""},
      {"", ".", "", "", ""},
  };
  for (const auto& [path, folder, name, base, ext] : kCases) {
    SCOPED_TRACE(path);
    EXPECT_EQ(FileGetPath(path), folder);
    EXPECT_EQ(FileGetName(path), name);
    EXPECT_EQ(FileGetBase(path), base);
    EXPECT_EQ(FileGetExt(path), ext);
  }
}

TEST(Path, ResolvesAgainstARootAndBack) {
  const struct {
    const char *root, *path, *resolved, *relative;
  } kCases[] = {
      {".", "ui//./main.vesk", "ui/main.vesk", "ui/main.vesk"},
      {"ui/panels", "..\\art\\Logo.png", "ui/art/Logo.png", "../art/Logo.png"},
      {"ui", "..", ".", ".."},
      {"ui", "../../up", "../up", "../../up"},
      {"ui", "/songs/a", "/songs/a", "/songs/a"},
      {"/songs/a", "../../../b", "/b", "../../b"},
      {"char", "../charts/x", "charts/x", "../charts/x"},
  };
  for (const auto& [root, path, resolved, relative] : kCases) {
    EXPECT_EQ(FileMakePath(root, path), resolved);
    EXPECT_EQ(FileRelativePath(root, resolved), relative);
  }
}

TEST(Path, AcceptsFromOutsideOnlyNamesThatStayInTheirFolder) {
  for (const auto name : {"song.mid"sv, "pack 2/a..b/song.mogg"sv}) {
    EXPECT_TRUE(FileIsSafePath(name)) << name;
  }
  for (const auto name : {""sv, "/etc/passwd"sv, ".."sv, "a/../../b"sv, "a\\b"sv, "a//b"sv, "a/"sv,
                          ".profile"sv, "a\0.mid"sv, "a\nb"sv}) {
    EXPECT_FALSE(FileIsSafePath(name)) << name;
  }
  EXPECT_FALSE(FileIsSafePath(String(256, 'a')));
}

TEST(FilePath, IsStoredRelativeToTheRootOfTheMoment) {
  MemStream stream;
  {
    const FileRootScope root("ui/panels");
    stream << FilePath("../art/logo.png") << FilePath("");
  }
  EXPECT_EQ(FilePath("a").Str(), "a");

  stream.Seek(0);
  const FileRootScope root("/packs/one");
  EXPECT_EQ(stream.Get<FilePath>().Str(), "/packs/art/logo.png");
  EXPECT_EQ(stream.Get<FilePath>(), FilePath::sNull);
}

struct FrenchGame : EngineTest {
  FrenchGame() : EngineTest("(locale (language fre) (files))") {}
};

TEST_F(FrenchGame, UsesFrenchFilesWhereThereAreAny) {
  mDisc.Write("ui/fre/logo.png", "");
  EXPECT_EQ(FileLocalize("ui/eng/logo.png"), "ui/fre/logo.png");
  EXPECT_EQ(FileLocalize("ui/eng/other.png"), "ui/eng/other.png");
  EXPECT_EQ(FileLocalize("uieng/logo.png"), "uieng/logo.png");
}
