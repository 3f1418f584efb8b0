#include <set>

#include "engine/obj/Message.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMeshDeform.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "support/rnd/RndTest.h"

namespace {

using testing::ElementsAre;

MATCHER_P3(IsAt, x, y, z, "") {
  *result_listener << arg.x << " " << arg.y << " " << arg.z;
  return Distance(arg, Vector3{float(x), float(y), float(z)}) < 1e-3f;
}

class MeshTest : public RndTest {
 protected:
  RndMesh& LoadMesh(std::string_view fields) {
    LoadScene(MakeString("(Mesh \"mesh\" %s)", fields));
    return Get<RndMesh>("mesh");
  }

  template <class... Args>
  DataNode Send(std::string_view object, Symbol type, const Args&... args) {
    return Get<Vtn::Object>(object).Handle(Message(type, args...), true);
  }
};

TEST_F(MeshTest, ReadsOlderVertices) {
  const RndMesh& old = LoadMesh(R"((with_layout (revision 22) (base Trans) (base Draw) (ref) (ref)
      (int) (int 1) (bool) (int 1) (vec3 1 2 3) (vec2 0.25 0.5) (vec3) (color) (vec2 7 8)
      (int 1) (bytes "0000 0000 0000")))");
  EXPECT_EQ(old.Verts()[0].color, (Vtn::Color{0.25f, 0.25f, 0.5f, 0}));
  EXPECT_EQ(old.Verts()[0].tex, (Vector2{7, 8}));
  EXPECT_THAT(old.Patches(), ElementsAre(1));

  const String skinned = "(bones () ()) (verts ((0 0 0) (color 1 0 0 0) (bone_indices 3 1 2 0)))";
  EXPECT_THAT(LoadMesh(skinned).Verts()[0].boneIndices, ElementsAre(3, 1, 2, 0));
  EXPECT_THAT(LoadMesh(skinned + "(Mesh.revision 30)").Verts()[0].boneIndices, testing::Each(3));
}

TEST_F(MeshTest, RefusesDamagedRecords) {
  const std::pair<const char*, const char*> cases[] = {
      {"(Mesh m (verts () ()) (faces (0 1 2)))", "vertex that the mesh lacks"},
      {"(Mesh m (verts () () ()) (faces (0 1 2)) (patches 2))", "patches exceed"},
      {"(MeshDeform m (num_bones 65))", "65"},
  };
  for (const auto& [source, reason] : cases) {
    EXPECT_FALSE(mScenes.LoadObjects(source)) << source;
    EXPECT_EQ(mWarnings.Take(reason), 1) << source;
  }
}

TEST_F(MeshTest, AlwaysHasAGeometryOwner) {
  LoadScene(R"((Mesh "a" (geom_owner "b")) (Mesh "b" (geom_owner "a") (shape quad 1 1))
               (Mesh "shallow") (Mesh "deep"))");
  RndMesh& a = Get<RndMesh>("a");
  Get<RndMesh>("shallow").Copy(&a, Vtn::Object::kCopyShallow);
  Get<RndMesh>("deep").Copy(&a, Vtn::Object::kCopyDeep);
  EXPECT_EQ(Get<RndMesh>("shallow").GeomOwner(), &Get<RndMesh>("b"));
  Send("a", "set_mutable", 5);
  EXPECT_EQ(Send("a", "mutable"), 0);
  EXPECT_EQ(Send("b", "mutable"), 5);

  delete &Get<RndMesh>("b");
  EXPECT_TRUE(a.OwnsGeometry());
  EXPECT_EQ(Send("deep", "num_verts"), 4);
}

TEST_F(MeshTest, PatchesHoldEveryFaceWithinTheBudget) {
  RndMesh& mesh = LoadMesh("(shape sphere 1)");
  const std::vector<MeshFace> before = mesh.Faces();
  mesh.Sync(RndMesh::kSyncFaces);
  EXPECT_TRUE(std::ranges::is_permutation(before, mesh.Faces()));
  auto face = mesh.Faces().begin();
  for (const int length : mesh.Patches()) {
    std::set<int> verts;
    for (int i = 0; i < length; ++i, ++face) verts.insert(face->begin(), face->end());
    EXPECT_LT(4.31 * verts.size() + 0.25 * length, 329);
  }
  EXPECT_EQ(face, mesh.Faces().end());

  EXPECT_THAT(PatchInOrder(std::vector<MeshFace>(280, {0, 1, 59})), ElementsAre(255, 25));
  EXPECT_THAT(PatchInOrder(std::vector<MeshFace>{{0, 1, 99}, {97, 98, 99}, {30, 31, 32}}),
              ElementsAre(1, 2));
}

TEST_F(MeshTest, EachVolumeCollidesInTheWorld) {
  for (const auto volume : {RndMesh::kVolumeTriangles, RndMesh::kVolumeBSP, RndMesh::kVolumeBox}) {
    RndMesh& mesh = LoadMesh("(local (pos 10 0 0)) (shape box 2 4 6)");
    mesh.SetVolume(volume);
    float dist = 0;
    Plane plane;
    ASSERT_EQ(mesh.CollideShowing({{20, 0.5f, 0}, {0, 0.5f, 0}}, dist, plane), &mesh) << volume;
    EXPECT_FLOAT_EQ(dist, 0.45f);
    EXPECT_THAT(Normalized(plane.Normal()), IsAt(1, 0, 0));
    EXPECT_FALSE(mesh.CollideShowing({{20, 3, 0}, {0, 3, 0}}, dist, plane));
    EXPECT_EQ(Send("mesh", "point_collide", 10.9f, 1.9f, 2.9f),
              volume != RndMesh::kVolumeTriangles);
    EXPECT_EQ(Send("mesh", "point_collide", 11.1f, 0, 0), 0);
  }
  RndMesh& open = LoadMesh("(shape quad 1 1)");
  open.SetVolume(RndMesh::kVolumeBSP);
  EXPECT_EQ(open.GetVolume(), RndMesh::kVolumeEmpty);
}

TEST_F(MeshTest, FacesDecideAPlaneThatCutsTheSphere) {
  RndMesh& mesh = LoadMesh("(local (pos 0 5 0)) (shape quad 6 8)");
  mesh.UpdateSphere();
  EXPECT_EQ(mesh.GetSphere(), (Sphere{{}, 5}));
  EXPECT_EQ(mesh.CollidePlane({0, 1, 0, -4}), RndMesh::kInFrontOfPlane);
  EXPECT_EQ(mesh.CollidePlane({0, 1, 0, -6}), RndMesh::kBehindPlane);
  EXPECT_EQ(mesh.CollidePlane({1, 0, 0, 0}), RndMesh::kAcrossPlane);
  EXPECT_EQ(BoundaryPoints(mesh.Verts(), mesh.Faces()).size(), 4u);
}

struct NoCache : SyncMeshCB {
  void SyncMesh(RndMesh*, int) override { ++syncs; }
  bool HasMesh(RndMesh*) override { return false; }

  int syncs = 0;
};

TEST_F(MeshTest, OnlyExoBonesBendASkinAndOnlyOnce) {
  LoadScene(R"((Trans "hip" (local (pos 50 0 0)))
    (Trans "EXO_belly" (parent "hip") (local (pos 0 2 0) (scale 3 1 1)))
    (Mesh "mesh" (verts ((1 0 0) (0.6 0 0.8))))
    (MeshDeform "skin" (mesh "mesh") (num_verts 1) (num_bones 3) (weights 0.5 0.5 9)
      (bones ("hip" (export (pos 2 0 0))) ("EXO_belly") ())))");
  NoCache cache;
  RndMeshDeform::ReskinAll(&Scene(), &cache, false);
  RndMeshDeform::ReskinAll(&Scene(), &cache, false);
  RndMesh& mesh = Get<RndMesh>("mesh");
  EXPECT_EQ(cache.syncs, 1);
  EXPECT_THAT(mesh.Verts()[0].pos, IsAt(3, 1, 0));
  EXPECT_THAT(mesh.Verts()[0].norm, IsAt(0.3511, 0, 0.9363));

  mesh.Verts().resize(2);
  RndMeshDeform::ReskinAll(&Scene(), &cache, true);
  EXPECT_EQ(mWarnings.Take("its mesh has 2"), 1);
}

class MultiMeshTest : public MeshTest {
 protected:
  MultiMeshTest() {
    LoadScene(R"((Mesh "mesh" (shape quad 6 8))
                 (MultiMesh "multi" (mesh "mesh") (instances () ((pos 10 0 0)))))");
  }

  RndMultiMesh& Multi() { return Get<RndMultiMesh>("multi"); }
};

TEST_F(MultiMeshTest, BoundsEveryInstance) {
  Multi().UpdateSphere();
  EXPECT_EQ(Multi().GetSphere(), (Sphere{{5, 0, 0}, 10}));
}

TEST_F(MultiMeshTest, ScriptsEditInstancesByIndex) {
  Send("multi", "add_xfm", &Multi(), 1);
  Send("multi", "set_rot", 2, 0, 0, kHalfPi);
  const DataNode z = DataNode::Variable("z");
  Send("multi", "get_rot", 2, z, z, z);
  EXPECT_NEAR(z.Float(), 90, 0.01);
  Send("multi", "set_scale", 2, 2, 3, 4);
  EXPECT_THAT((Vector3{1, 0, 1} * Multi().Instances().back()), IsAt(10, 2, 4));

  Send("multi", "remove_xfm", 3);
  Send("multi", "set_pos", -1, 0, 0, 0);
  Send("multi", "add_xfms", -1);
  EXPECT_EQ(mWarnings.Take("has no instance"), 2);
  EXPECT_EQ(Send("multi", "num_xfms"), 3);
}

TEST_F(MultiMeshTest, AProxyMovesItsInstanceUntilThatGoes) {
  RndMultiMeshProxy proxy;
  proxy.SetMultiMesh(&Multi(), std::next(Multi().Instances().begin()));
  proxy.DirtyLocalXfm().v.z = 3;
  proxy.WorldXfm();
  EXPECT_THAT(Multi().Instances().back().v, IsAt(10, 0, 3));
  Send("multi", "remove_xfm", 0);
  EXPECT_TRUE(proxy.MultiMesh());
  Send("multi", "remove_xfm", 0);
  EXPECT_FALSE(proxy.MultiMesh());
}

/// Lines are seen from the origin, with the near plane at 1.
class LineTest : public MeshTest {
 protected:
  const RndMesh& DrawLine(std::string_view fields) {
    LoadScene(MakeString("(Cam \"cam\") (Line \"line\" %s)", fields));
    Get<RndCam>("cam").Select();
    Line().DrawShowing();
    return *Line().Mesh();
  }

  RndLine& Line() { return Get<RndLine>("line"); }
};

TEST_F(LineTest, EachModeHasItsVerticesAndFaces) {
  const struct {
    const char* fields;
    int points;
    size_t verts, faces;
    MeshFace last;
  } cases[] = {
      {"(has_caps FALSE)", 3, 6, 4, {3, 4, 5}},
      {"", 2, 8, 6, {5, 6, 7}},
      {"(line_pairs TRUE) (has_caps FALSE)", 4, 8, 4, {5, 6, 7}},
      {"(line_pairs TRUE)", 5, 16, 12, {13, 14, 15}},
  };
  for (const auto& [fields, points, verts, faces, last] : cases) {
    const RndMesh& mesh = DrawLine(fields);
    Line().SetNumPoints(points);
    Line().SetPointsColor(points - 1, 0, {1, 0, 0});
    EXPECT_EQ(mesh.Verts().size(), verts) << fields;
    EXPECT_EQ(mesh.Faces().size(), faces) << fields;
    EXPECT_EQ(mesh.Faces().back(), last) << fields;
    EXPECT_EQ(mesh.Verts().back().color.g, 0) << fields;
  }
  Send("line", "set_point_pos", 5, 0, 0, 0);
  EXPECT_EQ(mWarnings.Take("no point 5"), 1);
}

TEST_F(LineTest, MitresARightAngleAndCapsTheEnds) {
  const auto& verts = DrawLine("(points ((0 2 0)) ((8 2 0)) ((8 2 8)))").Verts();
  EXPECT_THAT(verts[0].pos, IsAt(-1, 2, -1));
  EXPECT_THAT(verts[5].pos, IsAt(7, 2, 1));
  EXPECT_THAT(verts[9].pos, IsAt(7, 2, 9));
  EXPECT_EQ(verts[0].tex, (Vector2{0, 1}));
  EXPECT_EQ(verts[9].tex, (Vector2{1, 0}));
}

TEST_F(LineTest, FoldsOverAtASharperTurn) {
  const auto& verts = DrawLine("(has_caps FALSE) (points ((0 2 0)) ((8 2 0)) ((5 2 4)))").Verts();
  EXPECT_THAT(verts[5].pos, IsAt(5.8, 2, 4.6));
}

TEST_F(LineTest, IsCutAtTheNearPlane) {
  const auto& run = DrawLine("(points ((1 -9 0)) ((1 -5 0)) ((1 5 0)) ((1 9 0)))").Verts();
  EXPECT_THAT(Interp(run[2].pos, run[3].pos, 0.5f), IsAt(1, 1.01, 0));

  const auto& pairs = DrawLine(R"((line_pairs TRUE) (has_caps FALSE)
      (points ((1 -9 0)) ((2 -5 0)) ((1 -5 0)) ((1 5 0))))")
                          .Verts();
  EXPECT_THAT(pairs[3].pos, IsAt(1, -9, 0));
  EXPECT_THAT(Interp(pairs[4].pos, pairs[5].pos, 0.5f), IsAt(1, 1.01, 0));
}

TEST_F(LineTest, AFrozenLineIgnoresTheCamera) {
  DrawLine("(local (pos 0 7 0)) (has_caps FALSE) (points () ((4 0 0)))");
  Send("line", "set_update", false);
  Get<RndCam>("cam").SetLocalPos({3, 3, 3});
  Line().DrawShowing();
  EXPECT_THAT(Line().Mesh()->Verts()[3].pos * Line().Mesh()->WorldXfm(), IsAt(4, 7, 1));
}

}  // namespace
