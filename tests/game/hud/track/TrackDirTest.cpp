#include "engine/rnd/scene/RndGroup.h"
#include "game/hud/track/TrackSceneTest.h"
#include "game/hud/track/TrackWidget.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class TrackDirTest : public TrackSceneTest {
 protected:
  TrackWidget& Widget(std::string_view name = "gem.wid") { return *mDir->Find<TrackWidget>(name); }

  std::vector<float> Ys(std::string_view name = "gem.wid") {
    std::vector<float> ys;
    for (const Transform& instance : Widget(name).Instances()) ys.push_back(instance.v.y);
    return ys;
  }

  void Add(int slot, float seconds, float duration = 0, std::string_view name = "gem.wid") {
    Widget(name).AddInstance(mDir->MakeWidgetXfm(slot, seconds), duration);
  }

  // 10 units in a second, from 3 behind the now bar to 10 ahead.
  std::unique_ptr<TrackDir> mDir = Enter<TrackDir>(R"(
      (TrackDir "track" (anim_group "scroll.grp") (slots (-2 0) (2 1)))
      (Group "scroll.grp")
      (TrackWidget "gem.wid" (base_length 2))
      (TrackWidget "point.wid" (base_length 0))
      (TrackWidget "gem_mash_red.wid")
      (TrackWidget "big_drum_mash.wid"))");
};

TEST_F(TrackDirTest, TheScrollSpeedIsTheTimeFromTheFarEndToTheNowBar) {
  EXPECT_FLOAT_EQ(mDir->BottomSeconds(), -0.3f);
  mDir->SetScrollSpeed(2);
  mDir->SetScrollSpeed(0);
  EXPECT_FLOAT_EQ(mDir->TopSeconds(), 2);
  EXPECT_EQ(mDir->MakeWidgetXfm(1, 3).v, Vector3(2, 15, 1));
}

TEST_F(TrackDirTest, ScrollsAFrameForEachUnitWhileItRuns) {
  const RndGroup& scroll = *mDir->Find<RndGroup>("scroll.grp");
  SongAt(2.5f);
  mDir->Poll();
  EXPECT_EQ(scroll.Frame(), 25);
  mDir->ToggleRunning();
  mDir->Poll();
  EXPECT_EQ(scroll.Frame(), 0);
}

TEST_F(TrackDirTest, ReadsOlderRecords) {
  const auto first =
      mScenes.Load<TrackDir>(R"((TrackDir "old" (with_layout (revision 0) (base PanelDir))))");
  ASSERT_TRUE(first);
  EXPECT_FLOAT_EQ(first->TopSeconds(), 1);

  const auto fourth = mScenes.Load<TrackDir>(R"(
      (TrackDir "old" (with_layout (revision 4) (base PanelDir) (ref) (ref)
        (float 4) (float 8) (float -1) (int 1) (vec2 5 6) (string "unused") (int 7)))
      (TrackWidget "old.wid" (with_layout (revision 0) (base Object) (list ref meshes) (ref))))");
  ASSERT_TRUE(fourth);
  EXPECT_EQ(fourth->MakeWidgetXfm(0, fourth->TopSeconds()).v, Vector3(5, 8, 6));
}

TEST_F(TrackDirTest, AWidgetKeepsItsInstancesInOrderAndRemovesThemByTimeAndLane) {
  Add(0, 3);
  Add(0, 1);
  Add(0, 2);
  Add(1, 2);
  EXPECT_THAT(Ys(), ElementsAre(10, 20, 20, 30));

  Widget().RemoveAt(2.5f);
  Widget().RemoveAt(2, 0);
  ASSERT_THAT(Ys(), ElementsAre(10, 20, 30));
  EXPECT_EQ(std::next(Widget().Instances().begin())->v.x, 2);

  mDir->ClearWidgets(1, "gem.wid");
  mDir->ClearWidgets(3, "point.wid");
  EXPECT_THAT(Ys(), ElementsAre(10, 20));
}

TEST_F(TrackDirTest, AnInstanceGoesWhenItsFarEndLeavesTheTrack) {
  Add(0, 1, 2);
  Add(0, 1, 2, "point.wid");
  EXPECT_EQ(Widget().Instances().front().m.y.y, 10);
  EXPECT_EQ(Widget("point.wid").Instances().front().m.y.y, 1);

  SongAt(3.2f);
  mDir->Poll();
  EXPECT_THAT(Ys(), ElementsAre(10));
  EXPECT_THAT(Ys("point.wid"), IsEmpty());
  SongAt(3.4f);
  mDir->Poll();
  EXPECT_THAT(Ys(), IsEmpty());
}

TEST_F(TrackDirTest, FillWidgetsAreKnownByHowTheirNamesBegin) {
  Add(0, 1, 0, "gem_mash_red.wid");
  Add(0, 1, 0, "big_drum_mash.wid");
  mDir->ClearAllFillWidgets();
  EXPECT_THAT(Ys("gem_mash_red.wid"), IsEmpty());
  EXPECT_THAT(Ys("big_drum_mash.wid"), ElementsAre(10));
}

TEST_F(TrackDirTest, AWidgetOutsideATrackNeitherStretchesNorRemoves) {
  LoadScene(R"((TrackWidget "stray.wid" (meshes "")))").Enter();
  TrackWidget& stray = Get<TrackWidget>("stray.wid");
  stray.AddInstance({}, 5);
  stray.RemoveAt(0);
  stray.RemoveAt(0, 0);
  stray.DrawShowing();
  ASSERT_EQ(stray.Instances().size(), 1u);
  EXPECT_EQ(stray.Instances().front().m.y.y, 1);
}

}  // namespace
