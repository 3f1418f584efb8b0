#include "engine/rnd/mesh/RndMesh.h"
#include "game/vocals/lane/FreestyleMask.h"
#include "game/vocals/lane/Lyric.h"
#include "game/vocals/lane/NoteTube.h"
#include "game/vocals/lane/TambourineGemPool.h"
#include "support/rnd/RndTest.h"

namespace {

TEST(LyricTest, SyllablesJoinInAStaticLineAndKeepTheirHyphensWhileScrolling) {
  for (const auto& [syllable, fixed, scrolling] : {std::tuple{"pa-", "pa", "pa- "},
                                                   {"ex=", "ex-", "ex- "},
                                                   {"per", "per ", "per "},
                                                   {"", " ", " "}}) {
    EXPECT_EQ(Lyric::Spell(syllable, false), fixed);
    EXPECT_EQ(Lyric::Spell(syllable, true), scrolling);
  }
}

TEST(NoteTubeTest, OnlyATubeThatFoldsIsStraightened) {
  const std::vector<Vector3> gentle{{0, 0, 0}, {2, 0, 0}, {3, 0, 1}, {5, 0, 1}};
  std::vector<Vector3> points = gentle;
  FixupNoteTube(points, 0.2f);
  EXPECT_EQ(points, gentle);

  points = {{0, 0, 0}, {0.05f, 0, 0}, {0.3f, 0, 1}, {2, 0, 1}};
  EXPECT_TRUE(CheckOverlap(points, 0.2f));
  FixupNoteTube(points, 0.2f);
  EXPECT_FALSE(CheckOverlap(points, 0.2f));
  EXPECT_EQ(points.front().z, 0);
  EXPECT_EQ(points.back().z, 1);
}

TEST(TambourineGemPoolTest, AGemThatWasHitStaysHitWhenTheLaneIsRebuilt) {
  TambourineGemPool pool;
  pool.Hit(0);
  pool.Miss(1);
  pool.ReleaseGems();
  EXPECT_EQ(pool.NewGem(100, 0).state, TambourineGem::kHit);
  EXPECT_EQ(pool.NewGem(200, 1).state, TambourineGem::kPending);
}

class FreestyleMaskTest : public RndTest {
 protected:
  using Pairs = std::vector<std::pair<float, float>>;

  static std::unique_ptr<RndMesh> Strip(int pairs, float repeatLength) {
    auto mesh = Vtn::Object::New<RndMesh>();
    mesh->SetMutable(RndMesh::kSyncAll);
    mesh->Verts().resize(2 * pairs, {.pos = {repeatLength, 0, 0}});
    return mesh;
  }

  /// The x and u of each pair, from the left.
  static Pairs PairsOf(const RndMesh& mesh) {
    Pairs pairs;
    for (int vert = std::ssize(mesh.Verts()) - 1; vert > 0; vert -= 2) {
      pairs.emplace_back(mesh.Verts()[vert].pos.x, mesh.Verts()[vert].tex.x);
    }
    return pairs;
  }
};

TEST_F(FreestyleMaskTest, ALongMaskIsMadeOfPiecesThatKeepTheTexturesScale) {
  const auto pieces = MakeSegmentedMask(*Strip(3, 2), 18);
  ASSERT_EQ(pieces.size(), 2u);
  EXPECT_EQ(PairsOf(*pieces[0]), (Pairs{{0, -2}, {8, 2}, {16, -2}}));
  EXPECT_EQ(PairsOf(*pieces[1]), (Pairs{{16, 2}, {18, 1}, {18, 1}}));
}

TEST_F(FreestyleMaskTest, APrototypeWithoutLengthOrVerticesGivesNoMask) {
  for (const auto& prototype : {Strip(1, 2), Strip(3, 0)}) {
    EXPECT_TRUE(MakeSegmentedMask(*prototype, 18).empty());
    EXPECT_EQ(MakeMask(*prototype, 18), nullptr);
  }
}

}  // namespace
