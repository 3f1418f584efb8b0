#include <gmock/gmock.h>

#include <cstdlib>

#include "platform/machine/FileLock.h"
#include "platform/machine/Storage.h"
#include "support/TempFolder.h"

using namespace platform;
using testing::ElementsAre;

TEST(Storage, KeepsUserDataWhereTheDesktopAsks) {
  setenv("HOME", "/home/ann", 1);
  setenv("XDG_DATA_HOME", "/data", 1);
  EXPECT_EQ(UserFolder(), "/data/duvi");
  setenv("XDG_DATA_HOME", "relative/is/invalid", 1);
  EXPECT_EQ(UserFolder(), "/home/ann/.local/share/duvi");
  EXPECT_EQ(DisplayPath(UserFolder()), "~/.local/share/duvi");
  EXPECT_EQ(DisplayPath("/home/annabel"), "/home/annabel");
}

TEST(Storage, FindsTheDiscBesideTheProgramsFolder) {
  const std::string disc = DiscFolder();
  ASSERT_TRUE(disc.ends_with("/disc"));
  EXPECT_TRUE(StatusOf(disc.substr(0, disc.rfind('/')) + "/bin/test-platform-machine"));
}

TEST(Storage, WritesListsAndRemovesFiles) {
  const TempFolder folder;
  ASSERT_TRUE(WriteWholeFile(folder.PathOf("saves/b"), "first"));
  ASSERT_TRUE(WriteWholeFile(folder.PathOf("saves/b"), "second"));
  ASSERT_TRUE(WriteWholeFile(folder.PathOf("saves/a"), ""));
  EXPECT_EQ(ReadWholeFile(folder.PathOf("saves/b")), "second");
  EXPECT_EQ(ReadWholeFile(folder.PathOf("saves/a")), "");
  EXPECT_EQ(ReadWholeFile(folder.PathOf("saves")), std::nullopt);
  EXPECT_THAT(ListFolder(folder.PathOf("saves")), ElementsAre("a", "b"));

  EXPECT_TRUE(Remove(folder.PathOf("saves")));
  EXPECT_FALSE(StatusOf(folder.PathOf("saves")));
}

TEST(Storage, LeavesTheOldFileWhenAWriteFails) {
  const TempFolder folder;
  folder.Write("save", "old");
  folder.Write("save.new/in-the-way", "");
  EXPECT_FALSE(WriteWholeFile(folder.PathOf("save"), "new"));
  EXPECT_EQ(folder.Read("save"), "old");
}

TEST(Storage, ALockIsHeldByOneAtATime) {
  const TempFolder folder;
  FileLock late(folder.PathOf("saves/lock"));
  {
    FileLock early(folder.PathOf("saves/lock"));
    EXPECT_TRUE(early.Acquire());
    EXPECT_TRUE(early.Acquire());
    EXPECT_FALSE(late.Acquire());
  }
  EXPECT_TRUE(late.Acquire());
}
