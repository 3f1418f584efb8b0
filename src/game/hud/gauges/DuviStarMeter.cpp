#include "game/hud/gauges/DuviStarMeter.h"

#include <algorithm>
#include <cmath>

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndGroup.h"
#include "game/hud/meters/SceneParts.h"

namespace {

constexpr int kNewestRev = 5;
constexpr float kReadyValue = 0.5f;
constexpr float kChasePerMs = 0.0005f;
constexpr float kFullFrame = 100;

}  // namespace

DataNode DuviStarMeter::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviStarMeter> kMessages{{"sp_engage", &DuviStarMeter::OnEngage}};
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool DuviStarMeter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviStarMeter> kProperties{
      {"main_group", &DuviStarMeter::mMainGroup},
      {"ready_group", &DuviStarMeter::mReadyGroup},
      {"fill_group", &DuviStarMeter::mFillGroup},
      {"anim_group", &DuviStarMeter::mAnimGroup},
      {"value", &DuviStarMeter::mValue},
      {"using_star_power", &DuviStarMeter::mUsingStarPower},
      {"player", &DuviStarMeter::mPlayer},
      {"engage_anim_1", &DuviStarMeter::mEngageAnim1},
      {"engage_anim_2", &DuviStarMeter::mEngageAnim2},
      {"engaging_1", &DuviStarMeter::mEngaging1},
      {"engaging_2", &DuviStarMeter::mEngaging2},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviStarMeter::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* meter = dynamic_cast<const DuviStarMeter*>(from);
  if (!meter || type == kCopyMerge) return;
  mMainGroup = meter->mMainGroup;
  mReadyGroup = meter->mReadyGroup;
  mFillGroup = meter->mFillGroup;
  mAnimGroup = meter->mAnimGroup;
  mValue = meter->mValue;
  mPlayer = meter->mPlayer;
  mEngageAnim1 = meter->mEngageAnim1;
  mEngageAnim2 = meter->mEngageAnim2;
  mEngaging1 = meter->mEngaging1;
  mEngaging2 = meter->mEngaging2;
}

void DuviStarMeter::PreLoad(BinStream& in) {
  const int rev = in.ReadInRange(0, kNewestRev);
  if (rev < 2 || !IsProxy()) {
    in >> mMainGroup >> mFillGroup >> mReadyGroup;
    if (rev >= 4) in >> mEngageAnim1 >> mEngageAnim2;
    if (rev >= 5) in >> mAnimGroup;
  }
  LoadHolderValues(in, mValue);
  if (rev >= 3) LoadHolderValues(in, mPlayer);
  if (rev >= 4) LoadHolderValues(in, mEngaging1, mEngaging2);
  RndDir::PreLoad(in);
}

void DuviStarMeter::Enter() {
  RndDir::Enter();
  ListenToHolder("sp_engage");
}

void DuviStarMeter::Exit() {
  RndDir::Exit();
  StopListeningToHolder();
}

void DuviStarMeter::Poll() {
  const float frame = SongFrame();
  const bool moving = mShownValue != mValue;
  if (moving) ChaseValue(mValue, TheTaskMgr->DeltaSeconds() * kMsPerSecond);
  if (mFillGroup) {
    mFillGroup->SetShowing(moving && !mUsingStarPower);
    mFillGroup->SetFrame(frame, 1);
  }
  PollReadyGroup();
  if (mAnimGroup) mAnimGroup->SetFrame(frame, 1);
  if (mMainGroup) mMainGroup->SetFrame(mShownValue * kFullFrame, 1);
  if (mEngageAnim1) mEngageAnim1->SetFrame(mEngaging1 || mUsingStarPower ? frame : 0, 1);
  if (mEngageAnim2) mEngageAnim2->SetFrame(mEngaging2 || mUsingStarPower ? frame : 0, 1);
}

void DuviStarMeter::ChaseValue(float target, float elapsedMs) {
  const float step = kChasePerMs * std::abs(elapsedMs);
  mShownValue = std::clamp(target, mShownValue - step, mShownValue + step);
}

void DuviStarMeter::PollReadyGroup() {
  if (!mReadyGroup) return;
  mReadyGroup->SetShowing(mShownValue >= kReadyValue || mUsingStarPower);
  mReadyGroup->SetFrame(SongFrame(), 1);
}
