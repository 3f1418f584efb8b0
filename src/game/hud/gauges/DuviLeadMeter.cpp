#include "game/hud/gauges/DuviLeadMeter.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/hud/meters/SceneParts.h"

namespace {

constexpr int kOldestRev = 6;
constexpr int kNewestRev = 8;
/// The lead, in points, at the end of the scale.
constexpr int kPegLimit = 10'000;
constexpr float kTieFrame = 50;

}  // namespace

DuviLeadMeter::Leader DuviLeadMeter::GetColor(int difference) {
  if (difference == 0) return kTied;
  return difference > 0 ? kSide1 : kSide2;
}

DataNode DuviLeadMeter::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviLeadMeter> kMessages{{"refresh", &DuviLeadMeter::SyncScores}};
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool DuviLeadMeter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviLeadMeter> kProperties{
      {"score_diff", &DuviLeadMeter::mScoreDiff, &DuviLeadMeter::SyncScores},
      {"needle_anim", &DuviLeadMeter::mNeedleAnim},
      {"logo_glow_anim", &DuviLeadMeter::mLogoGlowAnim},
      {"glow_mesh_1", &DuviLeadMeter::mGlowMesh1},
      {"glow_mesh_2", &DuviLeadMeter::mGlowMesh2},
      {"pegged_anim_1", &DuviLeadMeter::mPeggedAnim1},
      {"pegged_anim_2", &DuviLeadMeter::mPeggedAnim2},
      {"lens_mesh", &DuviLeadMeter::mLensMesh},
      {"lens_mat_neutral", &DuviLeadMeter::mLensMatNeutral},
      {"lens_mat_1", &DuviLeadMeter::mLensMat1},
      {"lens_mat_2", &DuviLeadMeter::mLensMat2},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviLeadMeter::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* meter = dynamic_cast<const DuviLeadMeter*>(from);
  if (!meter || type == kCopyMerge) return;
  mScoreDiff = meter->mScoreDiff;
  mNeedleAnim = meter->mNeedleAnim;
  mLogoGlowAnim = meter->mLogoGlowAnim;
  mGlowMesh1 = meter->mGlowMesh1;
  mGlowMesh2 = meter->mGlowMesh2;
  mPeggedAnim1 = meter->mPeggedAnim1;
  mPeggedAnim2 = meter->mPeggedAnim2;
  mLensMesh = meter->mLensMesh;
  mLensMatNeutral = meter->mLensMatNeutral;
  mLensMat1 = meter->mLensMat1;
  mLensMat2 = meter->mLensMat2;
}

void DuviLeadMeter::PreLoad(BinStream& in) {
  mLoadRev = in.ReadInRange(kOldestRev, kNewestRev);
  if (mLoadRev >= 8) {
    LoadHolderValues(in, mScoreDiff);
    if (!IsProxy()) LoadObjects(in);
  }
  RndDir::PreLoad(in);
}

void DuviLeadMeter::PostLoad(BinStream& in) {
  RndDir::PostLoad(in);
  if (mLoadRev >= 8) return;
  in >> mScoreDiff;
  LoadObjects(in);
}

void DuviLeadMeter::LoadObjects(BinStream& in) {
  in >> mNeedleAnim >> mLogoGlowAnim >> mGlowMesh1 >> mGlowMesh2 >> mPeggedAnim1 >> mPeggedAnim2;
  if (mLoadRev >= 7) in >> mLensMesh >> mLensMatNeutral >> mLensMat1 >> mLensMat2;
}

void DuviLeadMeter::Enter() {
  RndDir::Enter();
  SyncScores();
}

void DuviLeadMeter::Poll() {
  if (mScoreDiff > kPegLimit && mPeggedAnim1) mPeggedAnim1->SetFrame(SongFrame(), 1);
  if (mScoreDiff < -kPegLimit && mPeggedAnim2) mPeggedAnim2->SetFrame(SongFrame(), 1);
}

void DuviLeadMeter::SyncScores() {
  const Leader leader = GetColor(mScoreDiff);
  if (mLogoGlowAnim) mLogoGlowAnim->SetFrame(static_cast<float>(leader), 1);
  if (mGlowMesh1) mGlowMesh1->SetShowing(leader == kSide1);
  if (mGlowMesh2) mGlowMesh2->SetShowing(leader == kSide2);
  if (mLensMesh) {
    RndMat* const lenses[] = {mLensMatNeutral, mLensMat2, mLensMat1};
    mLensMesh->SetMat(lenses[leader]);
  }
  if (mNeedleAnim && mScoreDiff >= -kPegLimit && mScoreDiff <= kPegLimit) {
    mNeedleAnim->SetFrame(kTieFrame - kTieFrame * mScoreDiff / kPegLimit, 1);
  }
}
