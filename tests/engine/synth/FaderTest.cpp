#include "engine/obj/ObjectDir.h"
#include "engine/os/stream/MemStream.h"
#include "engine/synth/Fader.h"
#include "engine/synth/FaderGroup.h"
#include "engine/synth/Synth.h"
#include "support/audio/AudioTest.h"

namespace {

class FaderTest : public AudioTest {
 protected:
  Fader* SceneFader(const char* name, float db) {
    Fader* fader = new Fader;
    fader->SetName(name, &mScene);
    fader->SetVal(db);
    return fader;
  }

  ObjectDir mScene;
};

TEST_F(FaderTest, FadesOnTheClockFromWhereItIs) {
  Fader fader;
  fader.DoFade(-96, 1000);
  EXPECT_EQ(fader.GetVal(), 0);
  mAudio.Run(250);
  EXPECT_NEAR(fader.GetVal(), -24, 0.001);

  fader.DoFade(-4, 100);
  mAudio.Run(50);
  EXPECT_NEAR(fader.GetVal(), -14, 0.001);
  mAudio.Run(51);
  EXPECT_EQ(fader.GetVal(), -4);
  EXPECT_FALSE(fader.IsFading());
}

TEST_F(FaderTest, AFadeOfNoLengthEndsWithoutTimePassing) {
  Fader first, second;
  first.DoFade(-10, 0);
  second.DoFade(-20, 0);
  TheSynth->Poll();
  EXPECT_EQ(first.GetVal() + second.GetVal(), -30);
  EXPECT_FALSE(first.IsFading());
}

TEST_F(FaderTest, SettingTheLevelEndsAFade) {
  Fader fader;
  fader.SetName("fader", ObjectDir::sMainDir);
  Script("{fader fade -50 1000}");
  mAudio.Run(100);
  Script("{fader set level -7}");
  mAudio.Run(100);
  EXPECT_EQ(Script("{fader get level}").Float(), -7);
}

TEST_F(FaderTest, AGroupSumsItsFadersAndNoticesTheirChanges) {
  FaderGroup group;
  Fader* shared = SceneFader("shared", -6);
  group.Add(shared);
  group.AddLocal("own")->SetVal(-3);
  group.ClearDirty();

  group.Add(shared);
  EXPECT_EQ(group.AddLocal("own"), group.FindLocal("own"));
  EXPECT_FALSE(group.Dirty());
  EXPECT_EQ(group.GetVal(), -9);

  shared->SetVal(-6);
  EXPECT_TRUE(group.Dirty());
  delete shared;
  EXPECT_EQ(group.GetVal(), -3);
}

TEST_F(FaderTest, AGroupFollowsAReplacedFader) {
  Fader* before = SceneFader("before", -1);
  Fader* after = SceneFader("after", -2);
  {
    FaderGroup group;
    group.Add(before);
    before->ReplaceRefs(after);
    group.ClearDirty();
    after->SetVal(-5);
    EXPECT_TRUE(group.Dirty());
    EXPECT_EQ(group.GetVal(), -5);
  }
  before->SetVal(0);
  after->SetVal(0);
}

TEST_F(FaderTest, LoadingAGroupReplacesOnlyTheFadersOfTheScene) {
  FaderGroup group(SceneFader("owner", 0));
  Fader homeless;
  homeless.SetVal(-1);
  group.Add(&homeless);
  group.AddLocal("own")->SetVal(-2);
  group.Add(SceneFader("old", -4));
  SceneFader("new", -8);

  MemStream record;
  record << 0 << 3 << "new"
         << "unknown"
         << "";
  record.Seek(0);
  group.Load(record);
  EXPECT_FALSE(record.Fail());
  EXPECT_EQ(group.GetVal(), -11);

  DataNode size;
  ASSERT_TRUE(group.SyncProperty(size, Data(""), 0, kPropSize));
  EXPECT_EQ(size.Int(), 1);
}

TEST_F(FaderTest, RefusesANewerRecord) {
  for (const int revision : {0, 1}) {
    MemStream record;
    record << revision;
    Vtn::Object().Save(record);
    record << -12.0f;
    record.Seek(0);
    Fader fader;
    fader.Load(record);
    EXPECT_EQ(fader.GetVal(), revision == 0 ? -12 : 0);
  }
}

}  // namespace
