#pragma once

#include <vector>

#include "engine/math/Geometry.h"
#include "engine/rnd/scene/RndHighlightable.h"

class RndCam;
class RndMat;

/// The mix-in of everything that draws: whether it shows, where it comes among its siblings, and
/// the bounding sphere by which it is culled and collided.
class RndDrawable : public virtual RndHighlightable {
 public:
  OBJ_CLASS_NAME("Draw")

  struct Collision {
    RndDrawable* object = nullptr;
    float distance = 0;  ///< The fraction along the segment.
    Plane plane;
  };

  /// Where CollidePlane finds an object.
  enum PlaneSide : int { kBehindPlane = -1, kAcrossPlane = 0, kInFrontOfPlane = 1 };

  static constexpr int kHighlightNone = 2;
  static inline int sHighlightStyle = 0;
  static inline float sNormalDisplayLength = 1;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Highlight() override;

  bool Showing() const { return mShowing; }
  void SetShowing(bool showing) { mShowing = showing; }
  /// Lower draws first.
  float DrawOrder() const { return mDrawOrder; }
  void SetDrawOrder(float order) { mDrawOrder = order; }

  // Drawing

  /// DrawShowing, unless the object is hidden or out of the current camera's view.
  void Draw();
  virtual void DrawShowing() {}
  /// See Rnd::AddPreClearDraw.
  virtual void DrawPreClear() {}
  virtual RndCam* CamOverride() { return nullptr; }
  /// Appends the materials that it draws with.
  virtual void Mats(std::vector<RndMat*>&) {}
  /// Appends the objects that this one draws, which their scene then leaves to it.
  virtual void ListDrawChildren(std::vector<RndDrawable*>&) {}

  // Bounds

  /// In the object's own space.
  const Sphere& GetSphere() const { return mSphere; }
  void SetSphere(const Sphere& sphere) { mSphere = sphere; }
  /// Fits the sphere to what the object holds now.
  virtual void UpdateSphere() { mSphere = {}; }
  /// Gives the bounding sphere in world space, or returns false: such an object is never culled.
  /// With `total` it is measured afresh, whether or not the object keeps a sphere.
  virtual bool MakeWorldSphere(Sphere&, [[maybe_unused]] bool total) { return false; }

  // Collision, in world space. A hidden object collides with nothing.

  /// False when the bounding sphere rules a hit out.
  bool CollideSphere(const Segment& segment);
  /// What the segment hits first, or null. `distance` is the fraction along the segment.
  RndDrawable* Collide(const Segment& segment, float& distance, Plane& plane);
  virtual RndDrawable* CollideShowing(const Segment&, float&, Plane&) { return nullptr; }
  /// A PlaneSide. An object without a sphere counts as behind.
  virtual int CollidePlane(const Plane& plane);
  /// Appends a collision for each object that is hit.
  virtual void CollideList(const Segment& segment, std::vector<Collision>& hits);

 private:
  void OnGetSphere(DataArray* msg) const;

  bool mShowing = true;
  Sphere mSphere;
  float mDrawOrder = 0;
};
