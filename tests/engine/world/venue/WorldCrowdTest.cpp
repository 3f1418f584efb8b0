#include "engine/math/Rand.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/venue/CrowdPlacement.h"
#include "engine/world/venue/WorldCrowd.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr char kSet[] = R"(
  (Mesh "floor" (showing FALSE) (mutable all) (shape quad 400 400 (rot -90 0 0)))
  {foreach $name (a b c) (Character $name (proxy_file "figure.vesk"))})";

/// Five members of one type, each at the x of its index.
constexpr char kRow[] = R"(
  (characters ("a" 10)) (members ((places {foreach_int $x 0 5 ((pos $x 0 5))}))))";

class WorldCrowdTest : public WorldTest {
 protected:
  WorldCrowd& LoadCrowd(std::string_view fields) {
    LoadVenue(MakeString(R"(%s (WorldCrowd "crowd" (placement_mesh "floor") %s)
                            (CamShot "shot" (crowd "crowd")))",
                         kSet, fields));
    return Crowd();
  }
  WorldCrowd& Crowd() { return Get<WorldCrowd>("crowd"); }
  const WorldCrowd::CharData& Type(int index) {
    return *std::next(Crowd().Characters().begin(), index);
  }
  RndMultiMesh::InstanceList& Members(int type = 0) { return Type(type).impostors->Instances(); }
  std::vector<float> Xs() {
    std::vector<float> xs;
    for (const Transform& member : Members()) xs.push_back(member.v.x);
    return xs;
  }
};

TEST_F(WorldCrowdTest, ARebuildScattersTheTypesByDensityAndKeepsThemApart) {
  LoadCrowd(R"((num 10) (characters ("a" 60 3) ("" 60 9 500) ("b" 80 1 15)) (members () () ()))");
  Run("{crowd rebuild}");
  EXPECT_THAT(Members(0), SizeIs(8));
  ASSERT_THAT(Members(2), SizeIs(2));
  for (const Transform& tall : Members(2)) {
    EXPECT_THAT(tall.v, IsAt(0, 0, 40, 200));
    EXPECT_NEAR(tall.v.z, 40, 1e-3f);
    for (const Transform& other : Members(0)) EXPECT_GE(Distance(tall.v, other.v), 30);
  }

  Run("{crowd set num 1000} {crowd rebuild}");
  EXPECT_LT(Members(0).size(), 200u) << "There is no room for more";
  Run(R"({crowd set (characters 0 density) 0} {crowd set (characters 2 density) 0}
         {crowd rebuild})");
  EXPECT_THAT(Members(0), IsEmpty());
  EXPECT_EQ(Crowd().RebuildCount(), 3);
}

TEST(CrowdPlacementTest, KeepsJustTheSwapsThatDoNotRaiseTheTotalEnergy) {
  constexpr int kCount = 24;
  std::vector<Vector3> points;
  for (Rand rand(3); points.size() < kCount;) points.push_back({rand.Float(), rand.Float(), 0});
  const auto totalEnergy = [&](const std::vector<int>& types) {
    double total = 0;
    for (int i = 0; i < kCount; ++i) {
      for (int j = 0; j < i; ++j) {
        if (types[i] == types[j]) total += 1 / DistanceSquared(points[i], points[j]);
      }
    }
    return total;
  };
  std::vector<int> types = ShareOutTypes(std::array{1.0f, 2.0f, 1.0f}, kCount);
  std::vector<int> expected = types;
  SeedRand(5);
  for (int left = kCount / 2 * kCount; left > 0; --left) {
    std::vector<int> tried = expected;
    const int i = RandomInt(0, kCount);
    std::swap(tried[i], tried[RandomInt(0, kCount)]);
    if (totalEnergy(tried) <= totalEnergy(expected)) expected = tried;
  }
  EXPECT_NE(types, expected);
  SeedRand(5);
  SpreadTypes(points, types, 3);
  EXPECT_EQ(types, expected);
}

TEST_F(WorldCrowdTest, MembersLeaveAndReturnToTheirPlaces) {
  WorldCrowd& crowd = LoadCrowd(kRow);
  Run("{crowd set_fullness 0.7 1} {crowd set_fullness 0.3 0.5}");
  EXPECT_THAT(Xs(), ElementsAre(4));
  crowd.Set3DCharList({{{0, 3}, {0, 1}, {0, 4}, {0, 9}, {5, 0}}});
  EXPECT_EQ(Type(0).num3DShown, 1);
  Run("{crowd set_fullness 7 7}");
  EXPECT_THAT(Xs(), ElementsAre(0, 2));
  EXPECT_EQ(Type(0).num3DShown, 3);
  Run("{crowd set_fullness -1 -1} {shot clear_3d_crowd} {crowd set_fullness 1 1}");
  EXPECT_THAT(Xs(), ElementsAre(0, 1, 2, 3, 4));

  crowd.Set3DCharList({{{0, 4}}});
  crowd.Rebuild();
  crowd.Set3DCharList({});
  EXPECT_THAT(Xs(), IsEmpty());
}

TEST_F(WorldCrowdTest, AShotTakesTheMembersThatAnEditorHasPicked) {
  LoadCrowd(kRow).SetFullness(0.8f, 1);
  auto& proxy = *RndMultiMesh::sProxyPool.emplace_back(new RndMultiMeshProxy, 0).first;
  const ObjPtr<RndMultiMeshProxy> picked(nullptr, &proxy);
  const auto pickLast = [&](const char* message) {
    proxy.SetMultiMesh(Type(0).impostors.get(), --Members().end());
    Run(message);
    return Get<CamShot>("shot").Selected3DCrowd();
  };
  using Id = WorldCrowd::MemberId;
  EXPECT_THAT(pickLast("{shot add_3d_crowd}"), ElementsAre(Id{0, 4}));
  EXPECT_THAT(pickLast("{shot add_3d_crowd}"), ElementsAre(Id{0, 4}, Id{0, 3}));
  EXPECT_THAT(pickLast("{shot set_3d_crowd}"), ElementsAre(Id{0, 2}));
  EXPECT_THAT(Xs(), ElementsAre(1, 3, 4));
}

TEST_F(WorldCrowdTest, DealsItsCharactersOutByFractions) {
  LoadCrowd(R"((characters ("a") ("") ("b") ("c")) (members () () () ()))");
  mVenue->Enter();
  PollAt(1);
  mVenue->Exit();
  Run("{crowd iterate_frac (0 {note never}) (0.5 {note first}) (0.5 {note second})}");
  EXPECT_THAT(Notes(), ElementsAre("first", "second", "second"));
  Run("{crowd iterate_frac (0 {note never})} {crowd iterate_frac (3 {note $this})}");
  EXPECT_THAT(Notes(), testing::UnorderedElementsAre("a", "b", "c"));
}

TEST_F(WorldCrowdTest, ImpostorsLookAsTheCharacterDoes) {
  WorldCrowd& crowd = LoadCrowd(R"((characters ("a" 10) ("b" 10))
                   (members ((places ((pos -4 0 5)) ((pos 4 0 5)))) ((places ((pos 0 0 5))))))");
  crowd.Set3DCharList({{{0, 1}}});
  const auto draw = [&] {
    return DrawWorld([&] {
      Cam().Select();
      crowd.Draw();
    });
  };
  for (const int lod : {0, 1}) {
    crowd.SetLod(lod);
    draw();
    for (const float x : {-4.0f, 0.0f, 4.0f}) {
      for (const float z : {1.0f, 7.0f}) EXPECT_THAT(At(x, z), IsColor(255, 0, 0)) << x;
      EXPECT_THAT(At(x, -1), IsBlack());
    }
  }
  crowd.SetProperty("show_3d_only", true);
  draw();
  EXPECT_THAT(At(-4, 4), IsBlack());
  EXPECT_THAT(At(4, 4), IsColor(255, 0, 0));
}

TEST_F(WorldCrowdTest, ACopyShowsWhatItsSourceShows) {
  LoadCrowd(kRow).SetFullness(0.4f, 1);
  WorldCrowd* copy = mVenue->New<WorldCrowd>("copy");
  copy->Copy(&Crowd(), Vtn::Object::kCopyDeep);
  delete &Crowd();
  copy->SetName("crowd", mVenue.get());
  EXPECT_THAT(Xs(), ElementsAre(3, 4));
}

TEST_F(WorldCrowdTest, ReadsEveryRevision) {
  for (int rev = 0; rev <= 8; ++rev) {
    SCOPED_TRACE(rev);
    const String layout = RecordAt(rev, {{"(base Draw) (string \"floor\")"},
                                         {"(int)", 0, 2},
                                         {"(int 3)"},
                                         {"(byte)", 0, 7},
                                         {"(int 2) (string) (vec2 1 1)"},
                                         {"(float)", 2},
                                         {"(string \"a\") (vec2 1 1)"},
                                         {"(float)", 2},
                                         {"(string)", 7},
                                         {"(int 1) (transform)", 4},
                                         {"(int 1) (transform)", 2},
                                         {"(int 9)", 5},
                                         {"(bool TRUE)", 6},
                                         {"(base Object)", 1}});
    LoadVenue(MakeString(R"(%s (WorldCrowd "crowd" %s))", kSet, layout));
    EXPECT_THAT(Members(1), SizeIs(rev < 2 ? 3 : 1));
    EXPECT_EQ(Crowd().RebuildCount(), rev < 2 ? 1 : rev < 5 ? 0 : 9);
    EXPECT_EQ(Crowd().Property("show_3d_only").Bool(), rev >= 6);
  }
}

}  // namespace
