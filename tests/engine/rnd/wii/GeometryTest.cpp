#include "Quad.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "support/rnd/PictureTest.h"

using testing::Not;

namespace {

using Geometry = PictureTest;

const String kWhiteMat = R"((Mat "quad.mat" (use_environ FALSE)))";
const auto kIsWhite = IsColor(255, 255, 255);

TEST_F(Geometry, KeepsEveryFaceOfAGridTurnedToTheCamera) {
  constexpr int kCells = 12;
  RndMesh& mesh = *LoadScene("").New<RndMesh>("grid.mesh");
  for (int row = 0; row <= kCells; ++row) {
    for (int column = 0; column <= kCells; ++column) {
      const auto at = static_cast<uint16_t>(mesh.Verts().size());
      mesh.Verts().push_back({.pos = {column - 6.0f, 0, 6.0f - row}});
      if (row == kCells || column == kCells) continue;
      const auto below = static_cast<uint16_t>(at + kCells + 1);
      mesh.Faces().push_back({at, below, uint16_t(below + 1)});
      mesh.Faces().push_back({at, uint16_t(below + 1), uint16_t(at + 1)});
    }
  }
  mesh.Sync(RndMesh::kSyncAll);
  EXPECT_TRUE(mesh.Verts().empty() && mesh.Faces().empty());
  EXPECT_NEAR(Draw([&] { mesh.DrawShowing(); }).Share(kIsWhite), 12.0 * 12 / (32 * 18), 0.002);
}

TEST_F(Geometry, OfAMutableMeshCanBeEditedBetweenFrames) {
  LoadScene(kWhiteMat + Quad{.fields = "(mutable all)"});
  Draw();
  RndMesh& mesh = Get<RndMesh>("quad.mesh");
  for (RndMesh::Vert& vert : mesh.Verts()) vert.pos.x += 10;
  mesh.Faces().pop_back();
  mesh.Sync(RndMesh::kSyncAll);
  Draw();
  EXPECT_THAT(At(0, 0), IsBlack());
  EXPECT_THAT(At(8, -2), kIsWhite);
  EXPECT_THAT(At(12, 2), IsBlack());
}

TEST_F(Geometry, IsSharedOrCopiedAfterItsArraysAreDropped) {
  LoadScene(kWhiteMat + Quad{.side = 4} + R"((Mat "red.mat" (color 1 0 0))
      (Mesh "sharer.mesh" (geom_owner "quad.mesh") (mat "red.mat") (local (pos -8 0 0))))");
  RndMesh& copy = *Scene().New<RndMesh>("copy.mesh");
  copy.Copy(&Get<RndMesh>("quad.mesh"), Vtn::Object::kCopyDeep);
  copy.SetLocalPos({8, 0, 0});
  Scene().SyncObjects();
  Draw();
  EXPECT_THAT(At(-8, 0), IsColor(255, 0, 0));
  EXPECT_THAT(At(8, 0), kIsWhite);
}

TEST_F(Geometry, FollowsASingleBone) {
  LoadScene(kWhiteMat + R"((Trans "bone" (local (pos 10 0 0))))" +
            Quad{.side = 2, .fields = R"((bones ("bone" (offset (pos 0 0 5)))))"});
  Draw();
  EXPECT_THAT(At(10, 5), kIsWhite);
  EXPECT_THAT(At(0, 0), IsBlack());
}

TEST_F(Geometry, BlendsBonesByWeightsThatNeedNotSumToOne) {
  LoadScene(kWhiteMat + R"((Trans "left" (local (pos -8 0 0))) (Trans "up" (local (pos 0 0 8))))" +
            Quad{.side = 4, .vertexColor = "0.5 0.25 0 0", .fields = R"((bones ("left") ("up")))"});
  const Picture::Region bounds = Draw().BoundsOf(Not(IsBlack()));
  EXPECT_THAT(At(-4, 2), kIsWhite);
  EXPECT_NEAR(bounds.width * 32, 3, 0.15);

  Get<RndTransformable>("up").SetLocalPos({0, 0, -8});
  Draw();
  EXPECT_THAT(At(-4, -2), kIsWhite);
  EXPECT_THAT(At(-4, 2), IsBlack());
}

TEST_F(Geometry, OfAMultiMeshIsDrawnAtEachInstanceWithTheFirstPassOnly) {
  const auto draw = [this](const char* meshFields) {
    LoadScene(
        R"((Mat "quad.mat" (use_environ FALSE) (next_pass "red.mat")) (Mat "red.mat" (color 1 0 0))
                 (MultiMesh "many.mm" (mesh "quad.mesh")
                    (instances ((pos -8 0 0)) ((pos 8 0 0) (rot 0 0 180)))))" +
        Quad{.side = 4, .fields = meshFields});
    Draw();
  };
  draw("");
  EXPECT_THAT(At(-8, 0), kIsWhite);
  EXPECT_THAT(At(0, 0), IsBlack());
  EXPECT_THAT(At(8, 0), IsBlack()) << "turned away";
  draw("(constraint fast_billboard_xyz)");
  EXPECT_THAT(At(8, 0), kIsWhite);
}

TEST_F(Geometry, OutsideTheViewIsNotDrawn) {
  LoadScene(kWhiteMat + Quad{});
  const std::pair<Vector3, uint64_t> kCases[] = {
      {{0, 0, 0}, 1},
      {{19, 0, 0}, 1},
      {{21, 0, 0}, 0},
      {{-21, 0, 0}, 0},
      {{0, 0, 14}, 0},
      {{0, 0, -14}, 0},
      {{0, -2 * kCameraDistance, 0}, 0},
  };
  for (const auto& [place, expected] : kCases) {
    Get<RndMesh>("quad.mesh").SetLocalPos(place);
    uint64_t draws = 0;
    Draw([&] {
      draws -= TheWiiRnd->Device().GetTotals().draws;
      Scene().DrawShowing();
      draws += TheWiiRnd->Device().GetTotals().draws;
    });
    EXPECT_EQ(draws, expected) << place.x << ' ' << place.y << ' ' << place.z;
  }
}

TEST_F(Geometry, NeedsNoNewShaderInASteadyFrame) {
  LoadScene(kWhiteMat + Quad{} + R"((Mat "lit.mat"))" + Quad{"lit.mesh", "lit.mat"});
  Draw();
  const uint64_t compiled = TheWiiRnd->Device().GetTotals().programsCompiled;
  Draw();
  EXPECT_EQ(TheWiiRnd->Device().GetTotals().programsCompiled, compiled);
}

TEST_F(Geometry, OfAPreparedSceneNeedsNoNewShaderWhenItFirstShows) {
  const auto compiled = [] { return TheWiiRnd->Device().GetTotals().programsCompiled; };
  LoadScene(
      kWhiteMat + Quad{.fields = "(showing FALSE)"} + R"((Mat "lit.mat"))" +
      Quad{"lit.mesh", "lit.mat", {100, 0, 0}} +
      R"((Mat "spark.mat" (blend add) (intensify TRUE)) (ParticleSys "sparks" (mat "spark.mat"))
         (Mat "wash.mat" (blend src_alpha) (color 1 0 0 0) (use_environ FALSE) (fade_out TRUE))
         (Environ "fading.env" (fade_out TRUE))
         (Group "fading.grp" (environ "fading.env") (objects "wash.mesh")))" +
      Quad{"wash.mesh", "wash.mat", {-100, 0, 0}});
  Draw();
  const uint64_t before = compiled();
  TheWiiRnd->Prepare(&Scene());
  const uint64_t after = compiled();
  EXPECT_GE(after, before + 3);
  EXPECT_EQ(Draw().Share(IsBlack()), 1);

  Get<RndMesh>("quad.mesh").SetShowing(true);
  Get<RndMesh>("lit.mesh").SetLocalPos({10, 0, 0});
  Get<RndMesh>("wash.mesh").SetLocalPos({-10, 0, 0});
  Get<RndMat>("wash.mat").SetAlpha(1);
  Draw();
  EXPECT_THAT(At(0, 0), kIsWhite);
  EXPECT_EQ(compiled(), after);
}

TEST(ScratchMemory, GrowsRatherThanOverrunning) {
  GPUQueue queue;
  queue.Init(64);
  const std::span<char> first = queue.Acquire<char>(1);
  const std::span<char> second = queue.Acquire<char>(32);
  EXPECT_EQ(second.data(), first.data() + 32);
  std::ranges::fill(queue.Acquire<char>(1000), 'x');
  queue.End();

  StringStream report;
  queue.Begin(&report);
  EXPECT_EQ(report.Str(), "GPU: Reqs:3  Cur:1088  Max:1088\n");
  const std::span<char> large = queue.Acquire<char>(1024);
  EXPECT_EQ(queue.Acquire<char>(64).data(), large.data() + 1024);
}

}  // namespace
