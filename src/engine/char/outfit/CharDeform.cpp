#include "engine/char/outfit/CharDeform.h"

#include <algorithm>
#include <cmath>

#include "engine/char/clips/CharClip.h"
#include "engine/char/clips/CharClipSet.h"
#include "engine/char/clips/MeshCacheMgr.h"
#include "engine/char/hair/CharCollide.h"
#include "engine/char/motion/CharIKHand.h"
#include "engine/char/motion/CharIKScale.h"
#include "engine/char/motion/CharTwist.h"
#include "engine/char/outfit/CharCuff.h"
#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/obj/ObjDirItr.h"

namespace {

constexpr int kAverageBody = 0;

/// Leaves out subclasses, so a foot is not measured as a hand is.
template <class T>
void ForEachExactly(ObjectDir& dir, void (T::*action)()) {
  for (T* object : ObjDirItr<T>(&dir, true)) {
    if (object->ClassName() == T::StaticClassName()) (object->*action)();
  }
}

}  // namespace

float CharDeform::Frame(int point, float x, float y) {
  const Vector2 p{x, y};
  const auto triangle =
      std::ranges::find_if(kTriangles, [&p](const Triangle& t) { return Contains(t, p); });
  if (triangle == kTriangles.end()) return -1;
  const auto corner = std::ranges::find(*triangle, point);
  return corner == triangle->end() ? 0 : CornerWeights(*triangle, p)[corner - triangle->begin()];
}

bool CharDeform::Contains(const Triangle& triangle, const Vector2& p) {
  const auto isRightOf = [&](int from, int to) {
    const Vector2& start = kPoints[triangle[from]];
    return Cross(p - start, kPoints[triangle[to]] - start) > 0;
  };
  return isRightOf(0, 1) == isRightOf(1, 2) && isRightOf(1, 2) == isRightOf(2, 0);
}

// The two edges from the average body are perpendicular, so each corner is weighed on its own.
std::array<float, 3> CharDeform::CornerWeights(const Triangle& triangle, const Vector2& p) {
  const auto weigh = [&](int corner) {
    const Vector2& extreme = kPoints[triangle[corner]];
    const Vector2 edge = kPoints[triangle[0]] - extreme;
    return 1 - std::fabs(Dot(p - extreme, edge) / LengthSquared(edge));
  };
  return {1 - weigh(1) - weigh(2), weigh(1), weigh(2)};
}

bool CharDeform::Apply(ObjectDir& character, float weight, float height,
                       ObjPtrList<RndMesh>& deformedMeshes, bool shapeChanged) {
  auto* clips = character.Find<CharClipSet>("deform_clips", false);
  const CharClip* bodies = clips ? clips->Find<CharClip>("deform") : nullptr;
  if (!bodies) return false;

  CharBonesMeshes bones;
  bones.SetName("tmp_bones", &character);
  bodies->StuffBones(bones);
  {
    // What was bent last time is drawn anew, even if nothing bends it now.
    MeshCacheMgr cache;
    for (RndMesh* mesh : deformedMeshes) cache.SyncMesh(mesh, CharCuff::kSyncFlags);

    bodies->ScaleDown(bones, 0);
    bodies->ScaleAdd(bones, 1, kAverageBody);
    CharCuff::DeformAll(&character, &cache);
    bones.PoseMeshes();
    deformedMeshes.clear();
    cache.StuffMeshes(deformedMeshes);
    ForEachExactly(character, &CharIKScale::CaptureBefore);

    bodies->ScaleDown(bones, 0);
    for (int body = 0; body < std::ssize(kPoints); ++body) {
      bodies->ScaleAdd(bones, Frame(body, weight, height), static_cast<float>(body));
    }
    bones.PoseMeshes();
    RndMeshDeform::ReskinAll(&character, &cache, shapeChanged);
  }
  ForEachExactly(character, &CharIKScale::CaptureAfter);
  ForEachExactly(character, &CharIKHand::MeasureLengths);
  ForEachExactly(character, &CharForeTwist::MeasureLengthScale);
  ForEachExactly(character, &CharCollide::ComputeRadius);
  return true;
}
