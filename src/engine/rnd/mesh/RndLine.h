#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/math/Color.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndMat;
class RndMesh;
struct MeshVert;

/// Coloured points joined by a ribbon that faces the camera. It rebuilds its own mesh, in the
/// camera's space, each time that it is drawn. Lives in a scene.
class RndLine : public RndDrawable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("Line")

  struct Point {
    Vector3 pos;
    Vtn::Color color;

    // As last drawn.
    Vector3 viewPos;
    Vector2 projected;
    Vector2 direction;  ///< Toward the next point, on the screen.
    Vector2 offset;     ///< From the point to one edge of the ribbon.
  };

  RndLine();
  ~RndLine() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool full) override;
  void Mats(std::vector<RndMat*>& mats) override;
  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& dist, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;
  void Highlight() override { RndDrawable::Highlight(); }

  RndMesh* Mesh() const { return mMesh.get(); }
  RndMat* Mat() const { return mMat; }
  void SetMat(RndMat* mat);
  /// From the middle of the ribbon to its edge.
  float Width() const { return mWidth; }
  void SetWidth(float width) { mWidth = width; }
  /// Caps are a square more of ribbon at each end, which shows the ends of the texture.
  void SetHasCaps(bool hasCaps);
  /// In pairs, points 0 and 1, 2 and 3 and so on each make a ribbon of their own.
  void SetLinePairs(bool linePairs);
  /// Without updates the ribbon is frozen as it looks from just behind the line's origin.
  void SetUpdate(bool update);

  int NumPoints() const { return static_cast<int>(mPoints.size()); }
  void SetNumPoints(int count);
  // An index outside the points is reported and changes nothing.
  Vector3 PointPos(int index) const;
  void SetPointPos(int index, const Vector3& pos);
  /// Without `sync` the colour shows from the mesh's next Sync on.
  void SetPointColor(int index, const Vtn::Color& color, bool sync);
  /// From point `a` to point `b`, in either order.
  void SetPointsColor(int a, int b, const Vtn::Color& color);

 private:
  /// Which of the mesh's vertices are a point's: a pair across the ribbon, and another for a cap.
  struct VertsMap {
    enum Kind { kBody, kStartCap, kEndCap };

    Kind kind = kBody;
    std::span<MeshVert> verts;
  };

  bool CheckIndex(int index) const;
  /// All of the points, but for one that is left without a partner.
  int NumDrawnPoints() const { return mLinePairs ? NumPoints() & ~1 : NumPoints(); }
  VertsMap MapVerts(int index) const;
  void UpdateInternal();
  void BuildVerts();
  void BuildFaces();

  void UpdateLine(const Transform& toView, float nearPlane);
  void UpdateRun(int firstBehind, int lastBehind, float near);
  void UpdateLinePair(int first, float near);
  void SetOffsets(std::span<Point> run) const;
  /// Returns whether the ribbon ends with its back turned.
  bool JoinSegments(std::span<Point> run) const;
  void PlaceVerts(int index, bool flipped);

  std::vector<Point> mPoints;
  float mWidth = 1;
  bool mHasCaps = true;
  bool mLinePairs = false;
  bool mUpdate = true;
  float mFoldAngle = kHalfPi;  ///< The ribbon folds over at a sharper turn than this.
  float mFoldCos = 0;
  ObjPtr<RndMat> mMat{this};
  std::unique_ptr<RndMesh> mMesh;
};
