#include "engine/world/camera/CameraManager.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/TaskMgr.h"
#include "engine/system/data/DataContext.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/DOFProc.h"
#include "engine/world/camera/FreeCamera.h"
#include "engine/world/venue/WorldDir.h"

namespace {

using PropertyFilter = CameraManager::PropertyFilter;

constexpr int kCategoryArg = Message::kFirstArg;
constexpr int kFiltersArg = Message::kFirstArg + 1;

bool IsFlagsExact(const DataNode& property) { return property == Symbol("flags_exact"); }
bool IsFlagsAny(const DataNode& property) { return property == Symbol("flags_any"); }

/// (flags_exact mask value), (flags_any mask), (property value) or (property (value ...))
PropertyFilter ReadFilter(const DataArray* filter) {
  const DataNode property = filter->Evaluate(0);
  if (IsFlagsExact(property)) return {property, filter->Int(2), filter->Int(1)};
  if (IsFlagsAny(property)) return {property, true, filter->Int(1)};
  return {property, filter->Evaluate(1)};
}

/// {world pick_shot category [(filter ...)]}
CameraManager::Filters ReadFilters(const DataArray* msg) {
  CameraManager::Filters filters;
  if (msg->Size() <= kFiltersArg) return filters;
  const DataArrayPtr list = msg->Array(kFiltersArg);
  for (int i = 0; i < list->Size(); ++i) filters.push_back(ReadFilter(list->Array(i)));
  return filters;
}

std::optional<DataNode> FilteredValue(const CamShot& shot, const PropertyFilter& filter) {
  const DataNode& property = filter.property;
  if (IsFlagsExact(property)) return shot.Flags() & filter.mask;
  if (IsFlagsAny(property)) return (shot.Flags() & filter.mask) != 0;
  return property.Type() == kDataArray ? shot.FindProperty(property.Array())
                                       : shot.FindProperty(property.Sym());
}

bool ShotMatches(const CamShot& shot, const CameraManager::Filters& filters) {
  return std::ranges::all_of(filters, [&](const PropertyFilter& filter) {
    const std::optional<DataNode> property = FilteredValue(shot, filter);
    if (!property) return false;
    const DataNode value = property->Evaluate();
    return filter.match.Type() == kDataArray ? filter.match.Array()->Contains(value)
                                             : filter.match == value;
  });
}

void Shuffle(std::vector<ObjPtr<CamShot>>& shots, int seed) {
  Rand rand(seed);
  const int count = static_cast<int>(shots.size());
  for (int i = 0; i < count; ++i) std::swap(shots[i], shots[rand.Int(i, count)]);
}

}  // namespace

CameraManager::CameraManager(WorldDir* world) : mWorld(world) {}

CameraManager::~CameraManager() {
  StartShot(nullptr);
  DOFProc::Terminate();
}

DataNode CameraManager::Handle(DataArray* msg, bool warn) {
  using Self = CameraManager;
  static const MessageTable<Self> kMessages{
      {"pick_shot",
       [](Self& self, DataArray* request) {
         const Symbol category = request->Sym(kCategoryArg);
         return self.PickCameraShot(category, ReadFilters(request));
       }},
      {"find_shot",
       [](Self& self, DataArray* request) {
         const Symbol category = request->Sym(kCategoryArg);
         return self.FindCameraShot(category, ReadFilters(request));
       }},
      {"force_shot", &Self::ForceCameraShot},
      {"current_shot", &Self::CurrentShot},
      {"next_shot", &Self::NextShot},
      {"cycle_shot", &Self::CycleShot},
      {"iterate_shot", &Self::OnIterateShot},
      {"resync_categories", &Self::SyncObjects},
      {"camera_random_seed", [](Self&, int seed) { sSeed = seed; }},

      {"toggle_free_cam", &Self::ToggleFreeCam},
      {"free_cam_active", &Self::FreeCamActive},
      {"get_free_cam_state", [](Self& self) { return self.FreeCam().State(); }},
      {"next_free_cam_state",
       [](Self& self) {
         if (self.mFreeCam) self.mFreeCam->NextState();
       }},
      {"set_free_cam_parent",
       [](Self& self, RndTransformable* parent) {
         if (self.FreeCamActive()) self.mFreeCam->SetParent(parent);
       }},
      {"set_free_cam_pos",
       [](Self& self, float x, float y, float z) {
         if (self.FreeCamActive()) self.mFreeCam->SetPosition({x, y, z});
       }},
      {"set_free_cam_rot",
       [](Self& self, float x, float y, float z) {
         if (self.FreeCamActive()) self.mFreeCam->SetAngles({x, y, z});
       }},
      {"set_free_cam_parent_dof",
       [](Self& self, bool x, bool y, bool z) {
         if (self.FreeCamActive()) self.mFreeCam->SetParentDof(x, y, z);
       }},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

/// {world iterate_shot $shot command ...}
void CameraManager::OnIterateShot(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope local(variable);
  for (const auto& [category, shots] : mCategories) {
    for (CamShot* shot : std::vector(shots)) {
      if (!shot) continue;
      variable = shot;
      for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
    }
  }
}

void CameraManager::SyncObjects() {
  for (auto& [category, shots] : mCategories) shots.clear();
  for (CamShot* shot : ObjDirItr<CamShot>(mWorld, true)) {
    if (shot->PlatformOk()) mCategories[shot->Category()].emplace_back(nullptr, shot);
  }
  for (auto& [category, shots] : mCategories) Shuffle(shots, sSeed);
}

CamShot* CameraManager::FindCameraShot(Symbol category, const Filters& filters) {
  if (TheWorld) TheWorld->HandleType(Message("first_shot_ok"));
  const auto found = mCategories.find(category);
  if (found == mCategories.end()) return nullptr;

  std::vector<ObjPtr<CamShot>>& shots = found->second;
  for (size_t i = 0; i < shots.size(); ++i) {
    const ObjPtr<CamShot> shot = shots[i];
    if (shot && shot->Enabled() && ShotMatches(*shot, filters) && shot->ShotOk(mCurrentShot)) {
      std::erase(shots, shot.Get());
      shots.push_back(shot);
      return shot;
    }
  }
  return nullptr;
}

CamShot* CameraManager::PickCameraShot(Symbol category, const Filters& filters) {
  if (FreeCamActive()) return nullptr;
  CamShot* shot = FindCameraShot(category, filters);
  if (shot && shot != mCurrentShot) mNextShot = shot;
  return shot;
}

void CameraManager::ForceCameraShot(CamShot* shot) {
  if (!FreeCamActive()) mNextShot = shot;
}

void CameraManager::CycleShot() {
  ObjDirItr<CamShot> shot(mWorld, true);
  CamShot* first = *shot;
  if (!first) return;
  while (shot && *shot != mCurrentShot) ++shot;
  if (shot) ++shot;
  ForceCameraShot(shot ? *shot : first);
}

void CameraManager::StartNextShot() {
  if (!mNextShot) return;
  StartShot(mNextShot);
  mNextShot = nullptr;
}

void CameraManager::StartShot(CamShot* shot) {
  if (mCurrentShot) mCurrentShot->EndAnim();
  mCurrentShot = shot;
  if (!shot) return;
  mStartTime = TheTaskMgr->Elapsed(shot->Units());
  shot->StartAnim();
}

void CameraManager::Poll() {
  if (!mCurrentShot) return;
  const double elapsed = TheTaskMgr->Elapsed(mCurrentShot->Units()) - mStartTime;
  mCurrentShot->SetFrame(static_cast<float>(elapsed) * mCurrentShot->FramesPerUnit(), 1);
  if (mFreeCam) mFreeCam->Poll();
}

FreeCamera& CameraManager::FreeCam() {
  if (!mFreeCam) mFreeCam = std::make_unique<FreeCamera>();
  return *mFreeCam;
}

bool CameraManager::ToggleFreeCam(int userNum) {
  FreeCam().SetUser(userNum);
  FreeCam().AdvanceState();
  return FreeCamActive();
}

bool CameraManager::FreeCamActive() const { return mFreeCam && mFreeCam->IsActive(); }
