#include "engine/rnd/mesh/RndLine.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"

namespace {

constexpr int kStoredPointBytes = sizeof(Vector3) + sizeof(Vtn::Color);
/// Where a frozen line is seen from, in its own space.
constexpr Vector3 kFrozenEye{0, -1, 0};

}  // namespace

RndLine::RndLine() : mMesh(Vtn::Object::New<RndMesh>()) {
  mMesh->SetTransParent(this);
  mMesh->SetMutable(RndMesh::kSyncVerts);
  UpdateInternal();
}

RndLine::~RndLine() = default;

void RndLine::UpdateInternal() {
  mFoldCos = std::cos(mFoldAngle);
  mMesh->SetMat(mMat);
  SetNumPoints(NumPoints());
}

void RndLine::SetMat(RndMat* mat) {
  mMat = mat;
  mMesh->SetMat(mat);
}

void RndLine::Mats(std::vector<RndMat*>& mats) {
  if (mMat) mats.push_back(mMat);
}

void RndLine::SetHasCaps(bool hasCaps) {
  mHasCaps = hasCaps;
  SetNumPoints(NumPoints());
}

void RndLine::SetLinePairs(bool linePairs) {
  mLinePairs = linePairs;
  SetNumPoints(NumPoints());
}

void RndLine::SetNumPoints(int count) {
  mPoints.resize(std::max(count, 0));
  if (mPoints.empty()) return;
  BuildVerts();
  BuildFaces();
  mMesh->Sync(RndMesh::kSyncAll | RndMesh::kSyncKeepFaceOrder);
}

RndLine::VertsMap RndLine::MapVerts(int index) const {
  if (index >= NumDrawnPoints()) return {};
  const std::span verts(mMesh->Verts());
  if (!mHasCaps) return {VertsMap::kBody, verts.subspan(2 * index, 2)};
  if (mLinePairs) {
    return {index % 2 ? VertsMap::kEndCap : VertsMap::kStartCap, verts.subspan(4 * index, 4)};
  }
  if (index == 0) return {VertsMap::kStartCap, verts.first(4)};
  if (index == NumPoints() - 1) return {VertsMap::kEndCap, verts.last(4)};
  return {VertsMap::kBody, verts.subspan(2 * (index + 1), 2)};
}

void RndLine::BuildVerts() {
  const int points = NumDrawnPoints();
  const int caps = !mHasCaps ? 0 : mLinePairs ? points : 2;
  mMesh->Verts().resize(2 * (points + caps));
  for (int i = 0; i < points; ++i) {
    const auto [kind, verts] = MapVerts(i);
    for (size_t k = 0; k < verts.size(); ++k) {
      verts[k].tex = {0.5f, k % 2 ? 0.0f : 1.0f};
      verts[k].color = mPoints[i].color;
    }
    if (kind == VertsMap::kStartCap) verts[0].tex.x = verts[1].tex.x = 0;
    if (kind == VertsMap::kEndCap) verts[2].tex.x = verts[3].tex.x = 1;
  }
}

void RndLine::BuildFaces() {
  const int numVerts = mMesh->Verts().size();
  const int vertsPerRibbon = !mLinePairs ? numVerts : mHasCaps ? 8 : 4;
  std::vector<MeshFace>& faces = mMesh->Faces();
  faces.clear();
  for (int first = 0; first < numVerts; first += 2) {
    if ((first + 2) % vertsPerRibbon == 0) continue;
    const auto at = [&](int k) { return static_cast<uint16_t>(first + k); };
    faces.push_back({at(0), at(2), at(1)});
    faces.push_back({at(1), at(2), at(3)});
  }
}

bool RndLine::CheckIndex(int index) const {
  if (index >= 0 && index < NumPoints()) return true;
  Warn("%s has no point %d", PathName(this), index);
  return false;
}

Vector3 RndLine::PointPos(int index) const {
  return CheckIndex(index) ? mPoints[index].pos : Vector3{};
}

void RndLine::SetPointPos(int index, const Vector3& pos) {
  if (CheckIndex(index)) mPoints[index].pos = pos;
}

void RndLine::SetPointColor(int index, const Vtn::Color& color, bool sync) {
  if (!CheckIndex(index)) return;
  mPoints[index].color = color;
  for (MeshVert& vert : MapVerts(index).verts) vert.color = color;
  if (sync) mMesh->Sync(RndMesh::kSyncColors);
}

void RndLine::SetPointsColor(int a, int b, const Vtn::Color& color) {
  if (!CheckIndex(a) || !CheckIndex(b)) return;
  for (int i = std::min(a, b); i <= std::max(a, b); ++i) SetPointColor(i, color, false);
  mMesh->Sync(RndMesh::kSyncColors);
}

void RndLine::SetUpdate(bool update) {
  mUpdate = update;
  if (update) return;
  UpdateLine({.v = -kFrozenEye}, 0);
  mMesh->SetLocalPos(kFrozenEye);
}

void RndLine::DrawShowing() {
  if (NumPoints() < 2) return;
  if (mUpdate) {
    RndCam* cam = RndCam::Current();
    if (!cam) return;
    const Vtn::Matrix3 turn = Transposed(cam->WorldXfm().m);
    UpdateLine(WorldXfm() * Transform{turn, -cam->WorldXfm().v * turn}, cam->NearPlane());
    mMesh->SetWorldXfm(cam->WorldXfm());
  }
  mMesh->DrawShowing();
}

RndDrawable* RndLine::CollideShowing(const Segment& segment, float& dist, Plane& plane) {
  return mMesh->Collide(segment, dist, plane) ? this : nullptr;
}

int RndLine::CollidePlane(const Plane& plane) { return mMesh->CollidePlane(plane); }

void RndLine::UpdateSphere() {
  Sphere sphere;
  MakeWorldSphere(sphere, true);
  SetSphere({sphere.center * Inverse(WorldXfm()), sphere.radius});
}

bool RndLine::MakeWorldSphere(Sphere& sphere, bool full) {
  if (!full) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = {};
  for (const Point& point : mPoints) sphere.GrowToContain({point.pos * WorldXfm(), mWidth});
  return true;
}

void RndLine::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev > 3) Vtn::Object::Load(in);
  RndDrawable::Load(in);
  if (rev < 3) {
    in.Skip(sizeof(int32_t));
    ObjPtrList<Vtn::Object>(this).Load(in, false);
  }
  RndTransformable::Load(in);
  in >> mMat;
  mPoints.resize(in.ReadCount(kStoredPointBytes));
  for (Point& point : mPoints) in >> point.pos >> point.color;
  in >> mWidth;
  if (rev > 0) in >> mFoldAngle >> mHasCaps;
  if (rev > 1) in >> mLinePairs;
  UpdateInternal();
}

void RndLine::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const RndLine*>(from);
  if (!source) return;
  mMat = source->mMat;
  mPoints = source->mPoints;
  mWidth = source->mWidth;
  mFoldAngle = source->mFoldAngle;
  mHasCaps = source->mHasCaps;
  mLinePairs = source->mLinePairs;
  UpdateInternal();
}

DataNode RndLine::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndLine> kMessages{
      {"num_points", &RndLine::NumPoints},
      {"set_point_pos",
       [](RndLine& line, int index, float x, float y, float z) {
         line.SetPointPos(index, {x, y, z});
       }},
      {"set_point_color",
       [](RndLine& line, int index, float r, float g, float b, float a) {
         line.SetPointColor(index, {r, g, b, a}, true);
       }},
      {"set_points_color",
       [](RndLine& line, int first, int last, float r, float g, float b, float a) {
         line.SetPointsColor(first, last, {r, g, b, a});
       }},
      {"set_update", &RndLine::SetUpdate},
  };
  return kMessages.Dispatch<RndDrawable, RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool RndLine::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return index == path->Size() || RndDrawable::SyncProperty(value, path, index, op) ||
         RndTransformable::SyncProperty(value, path, index, op);
}
