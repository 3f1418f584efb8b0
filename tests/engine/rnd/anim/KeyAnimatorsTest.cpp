// The animators of materials, meshes, cameras, environments and lights.

#include "AnimTest.h"
#include "engine/rnd/anim/RndLightAnim.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

TEST_F(AnimTest, MatAnimBlendsColorAndSwitchesTextures) {
  LoadScene(R"((Tex "a") (Tex "b") (Mat "mat" (color 0 0 0 1))
               (MatAnim "anim" (mat "mat") (color_keys ((1 1 1 0.2) 0)) (alpha_keys (0 0))
                 (tex_keys ("a" 0) ("b" 10))))");
  const RndMat& mat = Get<RndMat>("mat");
  Play(9, 0.5f);
  EXPECT_EQ(mat.GetColor(), Vtn::Color(0.5f, 0.5f, 0.5f, 0.5f));
  EXPECT_EQ(mat.DiffuseTex(), &Object("a"));
  Play(10);
  EXPECT_EQ(mat.DiffuseTex(), &Object("b"));
  EXPECT_EQ(Anim().EndFrame(), 10);

  RndMatAnim copy;
  copy.Copy(&Anim(), Vtn::Object::kCopyDeep);
  EXPECT_EQ(copy.GetTexKeys().back().value.RefOwner(), &copy);
  delete &Object("b");
  EXPECT_FALSE(copy.GetTexKeys().back().value);
}

TEST_F(AnimTest, MatAnimPlaysAndRecordsTheTextureTransform) {
  LoadScene(R"((Mat "mat")
               (MatAnim "anim" (mat "mat") (trans_keys ((0 0 0) 0) ((1 0 0) 10)) (scale_keys ((2 3 1) 0))))");
  const Transform& xfm = Get<RndMat>("mat").TexXfm();
  Play(5);
  Play(5);
  EXPECT_THAT(xfm.v, IsVector(0.5f, 0, 0));
  EXPECT_THAT(MakeScale(xfm.m), IsVector(2, 3, 1));

  RndMatAnim& anim = Get<RndMatAnim>("anim");
  anim.SetKey(0);
  EXPECT_THAT(anim.TransKeys().front().value, IsVector(0.5f, 0, 0));
  anim.RotKeys().front().value.z = kHalfPi;
  Play(0);
  EXPECT_THAT(xfm.m.x, IsVector(0, 2, 0));
}

TEST_F(AnimTest, CamAnimSetsTheFieldOfView) {
  LoadScene(R"((Cam "cam") (CamAnim "anim" (cam "cam") (fov_keys (1 0) (2 10)))
      (CamAnim "old" (with_layout (revision 0) (base Anim) (ref "cam") (list FloatKey (1.5708 0)) (ref))))");
  Play(-3);
  Play(10, 0.5f);
  EXPECT_FLOAT_EQ(Get<RndCam>("cam").YFov(), 1.5f);
  Anim("old").SetFrame(0, 1);
  EXPECT_NEAR(Get<RndCam>("cam").YFov(), 1.287f, 1e-3f);
}

TEST_F(AnimTest, EnvAnimSetsOnlyWhatHasKeys) {
  LoadScene(R"((Environ "env") (EnvAnim "anim" (environ "env") (ambient_color_keys ((1 0 0 0.3) 4))
                                 (fog_range_keys ((0 100) 0) ((20 200) 10))))");
  const RndEnviron& env = Get<RndEnviron>("env");
  const Vtn::Color fog = env.FogColor();
  Play(5);
  EXPECT_EQ(env.AmbientColor(), Vtn::Color(1, 0, 0, 1));
  EXPECT_EQ(env.FogColor(), fog);
  EXPECT_EQ(env.FogStart(), 10);
  EXPECT_EQ(env.FogEnd(), 150);
  EXPECT_EQ(Anim().EndFrame(), 4);
}

TEST_F(AnimTest, LightAnimCopiesKeysDimmed) {
  LoadScene(R"((Light "light") (LightAnim "anim" (light "light") (keys_owner "old"))
      (LightAnim "old" (with_layout (revision 0) (base Anim) (ref "light") (list ColorKey ((0 0 0) 0))
                                    (list ColorKey ((1 0.5 0) 0)) (int) (ref))))");
  Send("anim", R"(copy_keys "light" 2)");
  EXPECT_FALSE(Get<RndLightAnim>("anim").OwnsKeys());
  Send("anim", R"(copy_keys "old" 0.5)");
  Play(0);
  EXPECT_EQ(Get<RndLight>("light").Color(), Vtn::Color(0.5f, 0.25f, 0, 0.5f));
  Anim("old").SetFrame(0, 1);
  EXPECT_EQ(Get<RndLight>("light").Color(), Vtn::Color(1, 0.5f, 0, 1));
}

class SyncedMesh : public RndMesh {
 public:
  void Sync(int flags) override { synced = flags; }

  int synced = 0;
};

/// The scene's "mesh" borrows two vertices at the origin.
class VertexAnimTest : public AnimTest {
 protected:
  void LoadWithMesh(const String& objects) {
    LoadScene(R"((Mesh "mesh"))" + objects);
    mGeometry.Verts().resize(2);
    Get<RndMesh>("mesh").SetGeomOwner(&mGeometry);
  }
  void LoadMorph(std::string_view fields) {
    LoadWithMesh(MakeString(R"((Mesh "base") (Mesh "pose") (Morph "anim" %s))", fields));
    Get<RndMesh>("base").Verts() = {{.pos = {1, 0, 0}, .norm = kAxisX}};
    Get<RndMesh>("pose").Verts() = {{.pos = {0, 1, 0}, .norm = kAxisY}};
    mGeometry.Verts()[0].pos = {0, 0, 1};
  }

  SyncedMesh mGeometry;
};

TEST_F(VertexAnimTest, MeshAnimMovesTheKeyedVerticesOfAMutableMesh) {
  LoadWithMesh(R"((MeshAnim "anim" (mesh "mesh") (point_keys (((0 0 0) (5 5 5)) 0) (((8 16 0)) 10))
                    (tex_coord_keys (((4 0) (4 0) (4 0)) 0))))");
  Play(5);
  EXPECT_EQ(mGeometry.synced, 0);
  mGeometry.SetMutable(RndMesh::kSyncVerts);
  Play(5, 0.25f);
  EXPECT_THAT(mGeometry.Verts()[0].pos, IsVector(1, 2, 0));
  EXPECT_THAT(mGeometry.Verts()[1].pos, IsVector(0, 0, 0));
  EXPECT_EQ(mGeometry.Verts()[1].tex.x, 1);
  EXPECT_EQ(mGeometry.synced, 0x11);
}

TEST_F(VertexAnimTest, MorphGivesTheBasePoseWhatIsLeft) {
  const struct {
    const char* fields;
    float frame;
    float blend;
    Vector3 pos;
  } kCases[] = {
      {"", 3, 1, {0.7f, 0.3f, 0}},
      {"(intensity 2)", 8, 1, {-0.6f, 1.6f, 0}},
      {"", 3, 0.5f, {0.35f, 0.15f, 0.5f}},
      {"(spline TRUE)", 2.5f, 1, {0.84375f, 0.15625f, 0}},
      {R"((poses "" "pose"))", 3, 1, {0, 0, 1}},
  };
  for (const auto& [fields, frame, blend, pos] : kCases) {
    LoadMorph(String(R"((target "mesh") (poses "base" ("pose" (keys (0 0) (1 10)))))") + fields);
    Play(frame, blend);
    EXPECT_THAT(mGeometry.Verts()[0].pos, IsVector(pos.x, pos.y, pos.z)) << fields;
    EXPECT_EQ(mGeometry.synced, 0x01);
  }
}

TEST_F(VertexAnimTest, AMorphReplacesWhatOnlyItsLongerPosesReach) {
  LoadMorph(R"((target "mesh") (poses "base" ("pose" (keys (0 0) (1 10)))))");
  Get<RndMesh>("base").Verts().push_back({.pos = {2, 0, 0}});
  for (int frame = 0; frame < 3; ++frame) Play(5);
  EXPECT_THAT(mGeometry.Verts()[1].pos, IsVector(1, 0, 0));
}

TEST_F(VertexAnimTest, ScriptsBuildAMorph) {
  LoadMorph("(normals TRUE)");
  for (const char* message :
       {R"(set_target "mesh")", "set_num_poses 2", R"(set_pose_mesh 0 "base")",
        R"(set_pose_mesh 1 "pose")", "set_pose_weight 1 0 9", "set_pose_weight 1 0 0.25",
        "set_intensity 2"}) {
    Send("anim", message);
  }
  for (const char* message : {"set_num_poses -1", "pose_mesh 2", "set_pose_weight -1 0 1"}) {
    Send("anim", message);
    ExpectWarning("pose");
  }
  Play(0);
  EXPECT_THAT(mGeometry.Verts()[0].norm, IsVector(0.7071f, 0.7071f, 0));
  EXPECT_EQ(Send("anim", "pose_mesh 1"), "pose");
}

TEST_F(VertexAnimTest, MorphReadsOldWeights) {
  LoadMorph(R"((with_layout (revision 0) (base Anim) (int 2) (ref "base") (int)
                            (ref "pose") (list vec4 (0 9 9 0) (1 9 9 10)) (ref "mesh")))");
  Play(3);
  EXPECT_THAT(mGeometry.Verts()[0].pos, IsVector(0.7f, 0.3f, 0));
}

}  // namespace
