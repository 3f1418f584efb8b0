#include "support/scene/SceneFixture.h"

#include <gtest/gtest.h>

#include "engine/obj/DirLoader.h"
#include "engine/os/stream/MemStream.h"
#include "platform/machine/Storage.h"

namespace {

constexpr char kSourcePath[] = DUVI_DATA_DIR "/test.scene";

}  // namespace

SceneFixture::SceneFixture() { mWriter.AddLayoutFolder(DUVI_DATA_DIR "/layouts"); }

void SceneFixture::AddLayouts(std::string_view text) { mWriter.AddLayouts(text, "test.layout"); }

SceneContainer SceneFixture::Compile(std::string_view source, std::string_view discFolder) {
  const DataErrorTrap trap;
  std::vector<String> inputs;
  SceneContainer scene = mWriter.Compile(source, kSourcePath, discFolder, inputs);
  EXPECT_EQ(trap.Error(), "");
  return scene;
}

String SceneFixture::ErrorOf(std::string_view source) {
  const DataErrorTrap trap;
  std::vector<String> inputs;
  mWriter.Compile(source, kSourcePath, FileRoot(), inputs);
  return trap.Error();
}

FilePath SceneFixture::Write(std::string_view path, std::string_view source) {
  const std::vector<uint8_t> bytes = mkdisc::SceneBytes(Compile(source, FileGetPath(path)));
  EXPECT_TRUE(platform::WriteWholeFile(FileQualifiedFilename(path), bytes));
  return FilePath(FileRoot(), path);
}

std::unique_ptr<ObjectDir> SceneFixture::Load(const SceneContainer& scene) {
  MemStream stream(mkdisc::SceneBytes(scene));
  return DirLoader::LoadObjects(FilePath(FileRoot(), "test.vesk"), &stream);
}

std::unique_ptr<ObjectDir> SceneFixture::LoadObjects(std::string_view objects) {
  return Load("(ObjectDir \"root\") " + String(objects));
}
