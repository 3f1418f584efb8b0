#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/SystemConfig.h"
#include "game/hud/track/TrackSceneTest.h"
#include "game/track/gems/GemRepTemplate.h"
#include "game/track/gems/Tail.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kConfig[] = R"(
    (track_graphics
      (slot_colors a a a a a)
      (gem (mat_formats (tail "tail_%s") (tail_glow "tail_glow_%s"))
        (tail_glow_width 1) (tail_glow_tight_width 1) (tail_offset_x 0) (tail_fade_distance 5)
        (tail_pulse_rate 50) (tail_pulse_smoothing 1) (tail_alpha_smoothing 1)
        (tail_min_alpha 0.5) (tail_max_alpha 1) (tail_min_freq 20) (tail_max_freq 20)
        (tail_min_amp 1) (tail_max_amp 3))))";

class TailTest : public TrackSceneTest {
 protected:
  TailTest() : TrackSceneTest(kConfig) {
    LoadScene(R"(
        {foreach $name (a glow_a miss star bonus glow_star glow_bonus glow_tight glow_whammy)
          (Mat {sprintf "tail_%s.mat" $name})}
        (ParticleSys "tail_bonus.part")
        (Mesh "tail02.mesh" (mutable all) (shape quad 2 4 (rot -90 0 0)))
        (Group "gem_template.view")
        (Group "tails.grp"))");
  }

  GemRepTemplate& Template(int gemTracks = 1) {
    mTemplate.emplace(mConfig).Init(&Scene(), gemTracks);
    return *mTemplate;
  }

  std::unique_ptr<Tail> NewTail(Symbol type = "normal", const Tail* first = nullptr) {
    const Tail::Placement placement{
        .length = 100, .parent = &Get<RndGroup>("tails.grp"), .first = first};
    return std::make_unique<Tail>(*mTemplate, placement, type);
  }

  /// That of the newest tail.
  RndMesh& Ribbon() {
    const auto& tail = dynamic_cast<RndGroup&>(*Get<RndGroup>("tails.grp").Objects().back());
    return dynamic_cast<RndMesh&>(*tail.Objects().At(1));
  }

  /// Plays for so long, and tells how far the ribbon's left edge is then pushed aside at most.
  float SwingAfter(Tail& tail, float seconds, float whammy) {
    for (const float end = mSeconds + seconds; mSeconds < end;) {
      SongAt(mSeconds += 1 / 60.0f);
      tail.Poll(1000 * mSeconds, whammy, 0);
    }
    float swing = 0;
    for (size_t i = 0; i < Ribbon().Verts().size(); i += 2) {
      const MeshVert& left = Ribbon().Verts()[i];
      if (left.color.a > 0) swing = std::max(swing, std::abs(left.pos.x + 1));
    }
    return swing;
  }

  TrackConfig mConfig{0, "guitar"};
  std::optional<GemRepTemplate> mTemplate;
  float mSeconds = 0;
};

TEST_F(TailTest, RibbonsAreCoarserOnACrowdedScreen) {
  EXPECT_EQ(Template(2).GetTail()->Verts().size(), 2u * 91);
  EXPECT_EQ(Template(3).GetTail()->Verts().size(), 2u * 46);
}

TEST_F(TailTest, AChordSharesOneRibbonWhichTheNextSustainUsesAgain) {
  Template();
  auto first = NewTail();
  const uint64_t pooled = Ribbon().Serial();
  auto second = NewTail("normal", first.get());
  EXPECT_EQ(Ribbon().GeomOwner()->Serial(), pooled);

  first.reset();
  second.reset();
  EXPECT_TRUE(Get<RndGroup>("tails.grp").Objects().empty());
  const auto next = NewTail();
  EXPECT_EQ(Ribbon().Serial(), pooled);
}

TEST_F(TailTest, AHeldTailWobblesWithTheWhammyBarAndAReleasedOneComesToRest) {
  Template();
  const auto tail = NewTail("unison");
  EXPECT_EQ(Ribbon().Mat()->Name(), "tail_bonus.mat");
  tail->Hit();
  EXPECT_NEAR(SwingAfter(*tail, 1, 0), 1, 0.1f);
  EXPECT_NEAR(SwingAfter(*tail, 1, -1), 3, 0.3f);

  tail->Release();
  EXPECT_EQ(Ribbon().Mat()->Name(), "tail_miss.mat");
  EXPECT_GT(SwingAfter(*tail, 0.2f, 0), 2);
  EXPECT_EQ(SwingAfter(*tail, 1, 0), 0);
}

TEST_F(TailTest, APulseRateThatIsNotPositiveGivesNoWobble) {
  for (const int rate : {0, -5}) {
    SystemConfig("track_graphics", "gem", "tail_pulse_rate")->Node(1) = rate;
    Template();
    const auto tail = NewTail();
    tail->Hit();
    EXPECT_EQ(SwingAfter(*tail, 0.5f, -1), 0);
  }
}

TEST_F(TailTest, ATemplateThatLacksSomethingMakesNoTails) {
  EXPECT_TRUE(Template().IsComplete());
  Get<RndMesh>("tail02.mesh").Verts().resize(1);
  EXPECT_FALSE(Template().IsComplete());
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("tail02.mesh")));

  Get<RndMesh>("tail02.mesh").Verts().resize(4);
  delete &Get<RndMat>("tail_miss.mat");
  EXPECT_FALSE(Template().IsComplete());
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("tail_miss.mat")));
}

}  // namespace
