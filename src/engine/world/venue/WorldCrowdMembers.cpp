#include <algorithm>
#include <numeric>

#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/venue/CrowdImpostors.h"
#include "engine/world/venue/CrowdPlacement.h"
#include "engine/world/venue/WorldCrowd.h"

namespace {

using CharData = WorldCrowd::CharData;

int ShareOf(size_t count, float fraction) {
  const int share = TruncateToInt(static_cast<float>(count) * fraction);
  return std::clamp(share, 0, static_cast<int>(count));
}

/// Members move one at a time, so that those hidden last come back first, each to its old place.
void ShowImpostors(CharData& type, float fraction) {
  RndMultiMesh::InstanceList& shown = type.impostors->Instances();
  const int wanted = ShareOf(shown.size() + type.hidden.size(), fraction);
  if (wanted < std::ssize(shown)) type.impostors->InvalidateProxies();
  while (std::ssize(shown) < wanted) shown.splice(shown.begin(), type.hidden, type.hidden.begin());
  while (std::ssize(shown) > wanted) type.hidden.splice(type.hidden.begin(), shown, shown.begin());
}

void Return3DMembers(CharData& type) {
  RndMultiMesh::InstanceList& shown = type.impostors->Instances();
  for (const WorldCrowd::Member3D& member : std::exchange(type.members3D, {})) {
    const auto index = std::min<ptrdiff_t>(member.index, std::ssize(shown));
    shown.insert(std::next(shown.begin(), index), member.xfm);
  }
}

void Take3DMembers(CharData& type, int typeIndex, std::span<const WorldCrowd::MemberId> members) {
  RndMultiMesh::InstanceList& shown = type.impostors->Instances();
  int index = 0;
  for (auto at = shown.begin(); at != shown.end(); ++index) {
    if (std::ranges::count(members, WorldCrowd::MemberId{typeIndex, index}) == 0) {
      ++at;
      continue;
    }
    type.members3D.push_back({*at, index});
    type.impostors->InvalidateProxies();
    at = shown.erase(at);
  }
}

}  // namespace

void WorldCrowd::CreateMeshes() {
  mImpostorFullness = mFullness3D = 1;
  mLod = 0;
  for (CharData& type : mCharacters) {
    type.impostors.reset();
    type.billboard.reset();
    type.hidden.clear();
    type.members3D.clear();
    type.num3DShown = 0;
    if (!type.def.character) continue;
    type.billboard = mImpostors->BuildBillboard(type.def.height);
    type.impostors = New<RndMultiMesh>();
    type.impostors->SetMesh(type.billboard.get());
  }
}

void WorldCrowd::Rebuild() {
  ++mRebuildCount;
  CreateMeshes();
  if (!mPlacementMesh || mPlacementMesh->Faces().empty()) return;
  PlaceMembers();
  for (CamShot* shot : ObjDirItr<CamShot>(Dir(), true)) shot->OnCrowdChanged();
}

void WorldCrowd::PlaceMembers() {
  std::vector<CharData*> types;
  std::vector<float> densities;
  float radius = 0;
  for (CharData& type : mCharacters) {
    if (!type.impostors) continue;
    types.push_back(&type);
    densities.push_back(type.def.density);
    radius = std::max(radius, type.def.radius);
  }
  if (std::accumulate(densities.begin(), densities.end(), 0.0f) <= 0) return;

  const Transform& ground = mPlacementMesh->WorldXfm();
  const std::vector<Vector3> points =
      ScatterPoints(mPlacementMesh->Verts(), mPlacementMesh->Faces(), ground, mNum, 2 * radius);
  std::vector<int> memberTypes = ShareOutTypes(densities, static_cast<int>(points.size()));
  SpreadTypes(points, memberTypes, static_cast<int>(types.size()));
  for (size_t i = 0; i < points.size(); ++i) {
    CharData& type = *types[memberTypes[i]];
    type.impostors->Instances().push_back({ground.m, points[i] + type.def.Lift()});
  }
}

void WorldCrowd::SetFullness(float impostors, float characters) {
  mImpostorFullness = impostors;
  mFullness3D = characters;
  for (CharData& type : mCharacters) {
    if (!type.impostors) continue;
    ShowImpostors(type, impostors);
    type.num3DShown = ShareOf(type.members3D.size(), characters);
  }
}

void WorldCrowd::Set3DCharList(std::span<const MemberId> members) {
  int typeIndex = 0;
  for (CharData& type : mCharacters) {
    if (type.impostors) {
      ShowImpostors(type, 1);
      Return3DMembers(type);
      Take3DMembers(type, typeIndex, members);
    }
    ++typeIndex;
  }
  SetFullness(mImpostorFullness, mFullness3D);
}

std::optional<WorldCrowd::MemberId> WorldCrowd::FindMember(const Transform* instance) const {
  int typeIndex = 0;
  for (const CharData& type : mCharacters) {
    if (type.impostors) {
      int index = 0;
      for (const Transform& member : type.impostors->Instances()) {
        if (&member == instance) return MemberId{typeIndex, index};
        ++index;
      }
    }
    ++typeIndex;
  }
  return std::nullopt;
}
