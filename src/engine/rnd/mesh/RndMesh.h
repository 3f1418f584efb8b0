#pragma once

#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/mesh/MeshGeometry.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndMat;
class Striper;
struct BSPNode;
struct STRIPERRESULT;

/// A bone of a skinned mesh. `offset` carries the mesh's vertices into the bone's space.
struct RndBone {
  explicit RndBone(Vtn::Object* owner) : bone(owner) {}

  ObjPtr<RndTransformable> bone;
  Transform offset;
};

/// Triangles drawn with one material. Lives in a scene, or belongs to a line or a text.
///
/// The geometry may be that of another mesh, the geometry owner; the accessors reach through to it.
/// To edit it, write the arrays and call Sync on the owner. The back end drops the arrays once it
/// has them, unless the mesh is mutable.
class RndMesh : public RndDrawable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("Mesh")

  using Vert = MeshVert;
  using Face = MeshFace;
  using VertVector = std::vector<Vert>;

  /// What collides.
  enum Volume : int { kVolumeEmpty, kVolumeTriangles, kVolumeBSP, kVolumeBox };

  /// What has changed, for Sync; and what may change, for SetMutable.
  enum SyncFlags : int {
    kSyncPositions = 0x01,
    kSyncNormals = 0x04,
    kSyncColors = 0x08,
    kSyncTexCoords = 0x10,
    kSyncVerts = 0x1F,
    kSyncFaces = 0x20,
    kSyncAll = kSyncVerts | kSyncFaces,
    kSyncKeepPatches = 0x80,
    kSyncKeepFaceOrder = 0x100,
    kSyncKeepArrays = 0x200,
  };

  RndMesh();
  ~RndMesh() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool full) override;
  void Mats(std::vector<RndMat*>& mats) override;
  RndDrawable* CollideShowing(const Segment& segment, float& dist, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;
  /// The same for one face, with the plane in the mesh's space.
  int CollidePlane(const Face& face, const Plane& plane) const;
  void Highlight() override { RndDrawable::Highlight(); }

  /// Takes SyncFlags. Does nothing on a mesh that borrows its geometry.
  virtual void Sync(int flags);

  RndMat* Mat() const { return mMat; }
  void SetMat(RndMat* mat);

  /// Never null.
  RndMesh* GeomOwner() const { return mGeomOwner; }
  bool OwnsGeometry() const { return GeomOwner() == this; }
  /// With null, or a mesh whose owners lead back here, this one owns its geometry.
  void SetGeomOwner(RndMesh* owner);

  VertVector& Verts() { return mGeomOwner->mVerts; }
  const VertVector& Verts() const { return mGeomOwner->mVerts; }
  std::vector<Face>& Faces() { return mGeomOwner->mFaces; }
  const std::vector<Face>& Faces() const { return mGeomOwner->mFaces; }
  const MeshPatches& Patches() const { return mGeomOwner->mPatches; }
  int Mutable() const { return mGeomOwner->mMutable; }
  void SetMutable(int flags) { mGeomOwner->mMutable = flags; }
  Volume GetVolume() const { return mGeomOwner->mVolume; }
  /// A surface that encloses nothing cannot be kVolumeBSP, and becomes kVolumeEmpty.
  void SetVolume(Volume volume);

  /// Joins a run of faces into strips. Each of the result's lengths is where its strip ends.
  void CreateStrip(int firstFace, int numFaces, Striper& striper, STRIPERRESULT& result,
                   bool oneSided) const;

  int NumBones() const { return static_cast<int>(mBones.size()); }
  const ObjVector<RndBone>& Bones() const { return mBones; }
  void SetNumBones(int count);
  /// With `bindHere`, the mesh is not bent while it and the bone stand as they do now.
  void SetBone(int index, RndTransformable* bone, bool bindHere);
  /// Gives the weights that are zero the bone of the first weight.
  void SetZeroWeightBones();

 private:
  void CopyGeometry(const RndMesh& source, CopyType type);
  void LoadGeometry(BinStream& in, int rev);
  void ClearGeometry();
  bool CollideFaces(Segment segment, float& dist, Plane& plane) const;

  void OnResizeFaces(int count);
  void OnUnitizeNormals();
  bool OnPointCollide(float x, float y, float z);
  void OnCompareEdgeVerts(DataArrayPtr meshes);

  VertVector mVerts;
  std::vector<Face> mFaces;
  MeshPatches mPatches;
  int mMutable = 0;
  Volume mVolume = kVolumeTriangles;
  std::unique_ptr<BSPNode> mTree;

  ObjOwnerPtr<RndMesh> mGeomOwner{this};
  ObjPtr<RndMat> mMat{this};
  ObjVector<RndBone> mBones{this};
};
