#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/textures/TextureWriter.h"
#include "support/rnd/RndTest.h"

namespace {

class ShapeTest : public RndTest {
 protected:
  const RndMesh& Build(std::string_view shape, std::string_view fields = "") {
    LoadScene(MakeString("(Mesh \"mesh\" %s (shape %s))", fields, shape));
    return Get<RndMesh>("mesh");
  }

  /// Calls `visit` with each face, which must run counter-clockwise about its vertices' normals.
  template <class Visit>
  void ForEachFace(const char* shape, Visit visit) {
    const RndMesh& mesh = Build(shape);
    const RndMesh::VertVector& verts = mesh.Verts();
    for (const auto& [a, b, c] : mesh.Faces()) {
      const Triangle face = Triangle::FromCorners(verts[a].pos, verts[b].pos, verts[c].pos);
      for (const int i : {a, b, c}) {
        ASSERT_GE(Dot(face.normal, verts[i].norm), 0.7f * Length(face.normal) - 1e-5f) << shape;
      }
      visit(face);
    }
  }
};

TEST_F(ShapeTest, SolidsAreClosedAndFaceOutward) {
  const std::pair<const char*, float> cases[] = {
      {"box 1 2 3", 6},
      {"box 1 2 3 (scale -1 2 1) (rot 10 20 30) (pos 4 5 6)", 12},
      {"rounded_box 2 2 4 1 (segments 8)", 2 * kPi + 4 * kPi / 3},
      {"cylinder 1 3", 3 * kPi},
      {"cylinder 1 3 (round 0.1) (flat)", 3 * kPi},
      {"cone 1 3", kPi},
      {"sphere 1", 4 * kPi / 3},
      {"torus 3 1 (segments 64 32)", 6 * kPi * kPi},
      {"lathe (0 0) (2 0) (2 1) (1 1) (1 2) (0 2)", 5 * kPi},
      {"extrude 2 (0 0) (2 0) (2 1) (1 1) (1 2) (0 2)", 6},
      {"group (box 1 1 1) (box 1 1 2 (pos 5 0 0))", 3},
      {"custom (verts (0 0 0) (1 0 0) (0 1 0) (0 0 6)) (faces (0 2 1) (0 1 3) (1 2 3) (2 0 3)) "
       "(flat)",
       1},
  };
  for (const auto& [shape, expected] : cases) {
    float volume = 0;
    ForEachFace(shape, [&](const Triangle& face) { volume += Dot(face.origin, face.normal) / 6; });
    EXPECT_NEAR(volume, expected, expected * 0.02f) << shape;
  }
}

TEST_F(ShapeTest, FlatShapesFaceTheViewer) {
  const std::pair<const char*, float> cases[] = {
      {"quad 2 3 (segments 2 5)", 6},
      {"rounded_quad 4 2 1", 4 + kPi},
      {"disc 2", 4 * kPi},
      {"ring 2 1 (arc 0 180)", 1.5f * kPi},
      {"polygon (0 0) (0 2) (1 1) (2 2) (2 0) (1 0)", 3},
  };
  for (const auto& [shape, expected] : cases) {
    float area = 0;
    ForEachFace(shape, [&](const Triangle& face) { area -= face.normal.y / 2; });
    EXPECT_NEAR(area, expected, expected * 0.01f) << shape;
  }
}

TEST_F(ShapeTest, OptionsColorMapAndWeighTheVertices) {
  const MeshVert topLeft =
      Build(
          R"(quad 2 4 (pos 0 0 1) (uv 0.5 0.25 1 1) (gradient z "#000000" (1 1 0)) (color 0.5 1 1))")
          .Verts()[0];
  EXPECT_EQ(topLeft.pos, (Vector3{-1, 0, 3}));
  EXPECT_EQ(topLeft.tex, (Vector2{0.5f, 0.25f}));
  EXPECT_EQ(topLeft.color, (Vtn::Color{0.5f, 1, 0, 1}));

  const auto& verts = Build("quad 2 2 (segments 2 1) (blend_to 1 x -1 1)", "(bones () ())").Verts();
  EXPECT_EQ(verts[1].color, (Vtn::Color{0.5f, 0.5f, 0, 0}));
  EXPECT_EQ(Build("quad 1 1", "(bones () ())").Verts()[0].color, (Vtn::Color{1, 0, 0, 0}));
}

TEST_F(ShapeTest, TellsOfMistakes) {
  const std::pair<const char*, const char*> cases[] = {
      {"blob 1", "no shape blob"},
      {"box 1 2", "needs more sizes"},
      {"sphere 1 2", "Too many values"},
      {"quad 1 1 (arc 0 90)", "takes no arc"},
      {"lathe", "at least 2 points"},
      {"polygon", "at least 3 points"},
      {"custom (verts (0 0 0)) (faces (0 1 2))", "not there"},
      {"quad 1 1 (segments 250 250) (two_sided)", "at most 65535"},
  };
  for (const auto& [shape, error] : cases) {
    EXPECT_THAT(mScenes.ErrorOf(MakeString("(RndDir root) (Mesh m (shape %s))", shape)),
                testing::HasSubstr(error));
  }
}

class TextureWriterTest : public EngineTest {
 protected:
  mkdisc::BuildReport Convert(std::string_view name, std::string_view contents) {
    mData.Write(name, contents);
    mkdisc::Toolset toolset;
    mkdisc::AddTextureConverters(toolset);
    return mkdisc::BuildDisc({.dataFolder = mData.Path(), .discFolder = mDisc.Path()}, toolset);
  }

  RndBitmap ReadImage(std::string_view path) {
    const String bytes = mDisc.Read(path);
    RndBitmap bitmap;
    EXPECT_TRUE(bitmap.Create({bytes.begin(), bytes.end()})) << path;
    return bitmap;
  }

  TempFolder mData;
};

TEST_F(TextureWriterTest, DrawingsBecomeTiledImagesWithoutDarkFringes) {
  constexpr char kDrawing[] = R"(<svg xmlns="http://www.w3.org/2000/svg" width="16" height="7">
                                 <rect width="8" height="7" fill="#f80000"/></svg>)";
  EXPECT_THAT(Convert("art/a.svg", kDrawing).errors, testing::IsEmpty());
  EXPECT_THAT(Convert("b.dxt.svg", kDrawing).errors, testing::IsEmpty());

  const RndBitmap plain = ReadImage("art/gen/a.png_wii");
  EXPECT_EQ(plain.Order(), RndBitmap::kTiled);
  EXPECT_EQ(plain.Height(), 8);
  EXPECT_EQ(plain.PixelColor(1, 5), (Rgba{248, 0, 0, 255}));
  EXPECT_EQ(plain.PixelColor(15, 5), (Rgba{248, 0, 0, 0}));
  const RndBitmap compressed = ReadImage("gen/b.png_wii");
  EXPECT_EQ(compressed.Order(), RndBitmap::kTiledDxt1);
  EXPECT_EQ(compressed.PixelColor(15, 5), (Rgba{248, 0, 0, 0}));
}

TEST_F(TextureWriterTest, NamesAPictureThatCannotBeRead) {
  EXPECT_THAT(Convert("cover.png", "junk").errors,
              testing::ElementsAre(testing::HasSubstr("cover.png")));
}

}  // namespace
