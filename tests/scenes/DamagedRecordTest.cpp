// Every class that data/layouts declares reads its default record, and survives any damage to it.

#include "engine/char/CharInit.h"
#include "engine/os/InitStack.h"
#include "engine/os/stream/MemStream.h"
#include "engine/synth/Synth.h"
#include "engine/system/data/DataMacro.h"
#include "engine/ui/UIManager.h"
#include "engine/world/WorldInit.h"
#include "game/hud/init/DuviInit.h"
#include "game/hud/init/TrackInit.h"
#include "support/audio/AudioRig.h"
#include "support/fuzz/Fuzz.h"
#include "support/rnd/RndTest.h"

namespace {

/// Each library that has scene classes starts here, after the renderer.
void StartLibraries(InitStack& libraries) {
  libraries.Start(SynthInit, SynthTerminate);
  libraries.Start(UIManager::Create, UIManager::Destroy);
  CharInit();
  TrackInit();
  libraries.Start(WorldInit, WorldTerminate);
  DataSetMacro("INIT_DUVI", DataArray::Of({1}));
  libraries.Start(DuviInit, DuviTerminate);
}

/// In a large table, the entries after the first few are all read alike.
constexpr size_t kMaxDamagedBytes = 1024;
/// As the top byte of a number these make it huge, negative, or no number at all.
constexpr uint8_t kBadBytes[] = {0x01, 0x7f, 0xff};

class DamagedRecordTest : public RndTest {
 protected:
  /// A scene, and which of its records is under test.
  struct Specimen {
    SceneContainer scene;
    size_t index = 0;

    std::vector<uint8_t>& Bytes() { return scene.records[index].bytes; }
    String Name() const { return scene.records[index].name; }
  };

  DamagedRecordTest() : RndTest({.other = AudioRig::Config()}) { StartLibraries(mLibraries); }

  /// Each class as an object, and each class of directory as a root too.
  std::vector<Specimen> Specimens(bool fillLists) {
    mkdisc::SceneWriter& writer = mScenes.Writer();
    const SceneRecord plainRoot = writer.DefaultRecord("ObjectDir", true, false);
    std::vector<Specimen> specimens;
    for (const Symbol name : writer.Classes()) {
      specimens.push_back({{{plainRoot, writer.DefaultRecord(name, false, fillLists)}}, 1});
      if (writer.IsDirectory(name)) {
        specimens.push_back({{{writer.DefaultRecord(name, true, fillLists)}}, 0});
      }
    }
    return specimens;
  }

  /// Why the scene did not load; empty when it did.
  String Failure(const Specimen& specimen) {
    const bool loaded = SceneFixture::Load(specimen.scene) != nullptr;
    String warnings;
    for (const String& warning : mWarnings.Take()) warnings += warning + '\n';
    EXPECT_TRUE(loaded || Contains(warnings, "Couldn't load")) << "It failed in silence";
    return loaded ? "" : warnings;
  }

  static Symbol ClassOf(const Specimen& specimen) {
    return specimen.scene.records[specimen.index].className;
  }

  InitStack mLibraries;
};

TEST_F(DamagedRecordTest, EveryClassReadsExactlyItsDeclaredLayout) {
  for (Specimen specimen : Specimens(false)) {
    SCOPED_TRACE(ClassOf(specimen).Str());
    EXPECT_EQ(Failure(specimen), "");
    specimen.Bytes().push_back(0);
    EXPECT_THAT(Failure(specimen), testing::HasSubstr('"' + specimen.Name() + '"'));
  }
}

TEST_F(DamagedRecordTest, ARecordCutShortFailsTheScene) {
  for (Specimen specimen : Specimens(false)) {
    SCOPED_TRACE(ClassOf(specimen).Str());
    for (size_t size = std::min(specimen.Bytes().size(), kMaxDamagedBytes); size-- > 0;) {
      specimen.Bytes().resize(size);
      EXPECT_NE(Failure(specimen), "") << "at " << size << " bytes";
    }
  }
}

TEST_F(DamagedRecordTest, AChangedByteNeitherCrashesNorLeaksNorFailsInSilence) {
  for (const bool fillLists : {false, true}) {
    for (Specimen specimen : Specimens(fillLists)) {
      SCOPED_TRACE(ClassOf(specimen).Str());
      for (size_t i = 0; i < std::min(specimen.Bytes().size(), kMaxDamagedBytes); ++i) {
        const uint8_t sound = specimen.Bytes()[i];
        for (const uint8_t bad : kBadBytes) {
          specimen.Bytes()[i] = bad;
          Failure(specimen);
        }
        specimen.Bytes()[i] = sound;
      }
    }
  }
}

class SceneFuzz : public DamagedRecordTest {
 protected:
  bool LoadAndShow(const SceneContainer& scene) {
    std::unique_ptr<ObjectDir> dir = SceneFixture::Load(scene);
    const bool loaded = dir != nullptr;
    if (auto* shown = dynamic_cast<RndDir*>(dir.get())) {
      shown->Enter();
      shown->SetFrame(10, 1);
      shown->Poll();
      shown->Draw();
      shown->Exit();
    }
    dir.reset();
    mWarnings.Take();
    return loaded;
  }
};

// The input is the number of a specimen and then its record, so that no length has to be kept true.
TEST_F(SceneFuzz, Record) {
  std::vector<Specimen> specimens = Specimens(false);
  std::vector<std::string> seeds;
  for (size_t i = 0; i < specimens.size(); ++i) {
    if (specimens[i].index > 0) {
      specimens[i].scene.records[0] = mScenes.Writer().DefaultRecord("RndDir", true, false);
    }
    seeds.push_back(static_cast<char>(i) + FuzzSeed(specimens[i].Bytes()));
  }
  Fuzz(seeds, [&](std::string_view input) {
    if (input.empty()) return false;
    Specimen& specimen = specimens[static_cast<uint8_t>(input[0]) % specimens.size()];
    specimen.Bytes() = FuzzBytes(input.substr(1));
    return LoadAndShow(specimen.scene);
  });
}

// Objects that name each other, with names so short that a changed byte makes other links.
TEST_F(SceneFuzz, Container) {
  MemStream seed;
  mScenes
      .Compile(R"((RndDir "r") (Tex "t") (Mat "a" (diffuse_tex "t")) (Environ "e") (Cam "c")
                  (Mesh "m" (mat "a") (shape rounded_box 4 2 1) (parent "g"))
                  (Group "g" (objects "m" "n")) (TransAnim "n" (trans "m")))")
      .Save(seed);
  Fuzz({FuzzSeed(seed.Bytes())}, [&](std::string_view file) {
    MemStream in(FuzzBytes(file));
    SceneContainer scene;
    scene.Load(in);
    return !in.Fail() && LoadAndShow(scene);
  });
}

}  // namespace
