#include "game/hud/gauges/DuviStreakDisplay.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/hud/meters/SceneParts.h"

namespace {

constexpr int kOldestRev = 1;
constexpr int kNewestRev = 4;
constexpr int kNumDigits = 10;

/// The mesh keeps its material when the list has no such entry.
void SetListedMat(RndMesh* mesh, const ObjVector<ObjPtr<RndMat>>& mats, int index) {
  if (mesh && static_cast<size_t>(index) < mats.size()) mesh->SetMat(mats[index]);
}

}  // namespace

DuviStreakDisplay::DuviStreakDisplay() {
  mLedMats.resize(kStarColor + 1);
  mDigitMats.resize(kNumDigits);
}

DataNode DuviStreakDisplay::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviStreakDisplay> kMessages{
      {"refresh", &DuviStreakDisplay::SyncState},
      {"blow_streak", &DuviStreakDisplay::OnBlownStreak},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool DuviStreakDisplay::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Display = DuviStreakDisplay;
  static const PropertyTable<Display> kProperties{
      {"multiplier", &Display::mMultiplier, &Display::SyncState},
      {"star_mode", &Display::mStarMode, &Display::SyncState},
      {"partial_streak", &Display::mPartialStreak, &Display::SyncState},
      {"player", &Display::mPlayer},
      {"color_anim", &Display::mColorAnim},
      {"shake_anim", &Display::mShakeAnim},
      {"frame_mat", &Display::mFrameMat},
      {"mult_glow_mesh", &Display::mMultGlowMesh},
      {"mult_frame_mat", &Display::mMultFrameMat},
      {"led_mats", &Display::mLedMats},
      {"led_meshs", &Display::mLedMeshes},
      {"digit_mats", &Display::mDigitMats},
      {"mult_digit_mesh", &Display::mMultDigitMesh},
      {"x_digit_mesh", &Display::mXDigitMesh},
      {"blank_digit_mat", &Display::mBlankDigitMat},
      {"x_digit_mat", &Display::mXDigitMat},
      {"blown_mesh_1", &Display::mBlownMesh1},
      {"blown_mesh_2", &Display::mBlownMesh2},
      {"blown_mat", &Display::mBlownMat},
      {"blown_display_time", &Display::mBlownDisplayTime},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviStreakDisplay::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* display = dynamic_cast<const DuviStreakDisplay*>(from);
  if (display && type != kCopyMerge) CopyFields(*display);
  SyncState();
}

void DuviStreakDisplay::CopyFields(const DuviStreakDisplay& from) {
  mMultiplier = from.mMultiplier;
  mPartialStreak = from.mPartialStreak;
  mStarMode = from.mStarMode;
  mLedMats = from.mLedMats;
  mLedMeshes = from.mLedMeshes;
  mFrameMat = from.mFrameMat;
  mMultFrameMat = from.mMultFrameMat;
  mMultGlowMesh = from.mMultGlowMesh;
  mColorAnim = from.mColorAnim;
  mDigitMats = from.mDigitMats;
  mMultDigitMesh = from.mMultDigitMesh;
  mXDigitMesh = from.mXDigitMesh;
  mBlankDigitMat = from.mBlankDigitMat;
  mXDigitMat = from.mXDigitMat;
  mBlownMesh1 = from.mBlownMesh1;
  mBlownMesh2 = from.mBlownMesh2;
  mBlownMat = from.mBlownMat;
  mBlownDisplayTime = from.mBlownDisplayTime;
  mShakeAnim = from.mShakeAnim;
  mPlayer = from.mPlayer;
}

void DuviStreakDisplay::PreLoad(BinStream& in) {
  mLoadRev = in.ReadInRange(kOldestRev, kNewestRev);
  if (mLoadRev >= 3) {
    if (!IsProxy()) LoadObjects(in);
    LoadHolderValues(in, mMultiplier, mStarMode, mPartialStreak, mPlayer);
  }
  RndDir::PreLoad(in);
}

void DuviStreakDisplay::PostLoad(BinStream& in) {
  RndDir::PostLoad(in);
  if (mLoadRev >= 3) return;
  LoadObjects(in);
  in >> mMultiplier >> mStarMode >> mPartialStreak;
  if (mLoadRev >= 2) in >> mPlayer;
}

void DuviStreakDisplay::LoadObjects(BinStream& in) {
  in >> mColorAnim >> mShakeAnim >> mFrameMat >> mMultGlowMesh >> mLedMats >> mLedMeshes;
  in >> mMultFrameMat >> mDigitMats >> mMultDigitMesh >> mXDigitMesh >> mBlankDigitMat;
  in >> mXDigitMat;
  if (mLoadRev >= 4) in >> mBlownMesh1 >> mBlownMesh2 >> mBlownMat >> mBlownDisplayTime;
}

void DuviStreakDisplay::Enter() {
  RndDir::Enter();
  SyncState();
  ClearIndicators();
  ListenToHolder("blow_streak");
}

void DuviStreakDisplay::Exit() {
  RndDir::Exit();
  StopListeningToHolder();
}

void DuviStreakDisplay::Reset() {
  SetInfo(1, 0, false);
  SyncState();
  ClearIndicators();
}

// The streak

void DuviStreakDisplay::SetInfo(int multiplier, int partialStreak, bool starMode) {
  if (multiplier == mMultiplier && partialStreak == mPartialStreak) return;
  mMultiplier = multiplier;
  mPartialStreak = partialStreak;
  mStarMode = starMode;
  SyncState();
}

DuviStreakDisplay::StreakColor DuviStreakDisplay::GetOnColor(int level, bool starMode) {
  return StreakColor{std::clamp<int>(level, kUnlit, starMode ? kStarColor : kHighestStreakColor)};
}

void DuviStreakDisplay::SyncState() {
  SyncLeds();
  SyncDigits();
  SyncFrames();
}

/// A full row still has the colour of the multiplier that filled it.
void DuviStreakDisplay::SyncLeds() {
  const int count = static_cast<int>(mLedMeshes.size());
  const int level = std::max(mStarMode ? mMultiplier / 2 : mMultiplier, 0);
  const StreakColor lit = GetOnColor(mPartialStreak >= count ? level - 1 : level, mStarMode);
  for (int i = 0; i < count; ++i) {
    SetListedMat(mLedMeshes[i], mLedMats, i < mPartialStreak ? lit : kUnlit);
  }
}

void DuviStreakDisplay::SyncDigits() {
  const bool blank = mMultiplier == 1;
  if (!blank) SetListedMat(mMultDigitMesh, mDigitMats, mMultiplier);
  if (blank && mMultDigitMesh) mMultDigitMesh->SetMat(mBlankDigitMat);
  if (mXDigitMesh) mXDigitMesh->SetMat(blank ? mBlankDigitMat : mXDigitMat);
  if (mMultiplierText) mMultiplierText->SetText(blank ? "" : MakeString("%d", mMultiplier));
  if (mXText) mXText->SetText(blank ? "" : "X");
  // Found afterwards, so that the scene's own texts stand until the second update.
  mMultiplierText = Find<RndText>("multiplier.txt", false);
  mXText = Find<RndText>("X.txt", false);
}

void DuviStreakDisplay::SyncFrames() {
  SetColor(mFrameMat, mStarMode ? kStarColor : kUnlit);
  const StreakColor color = mStarMode ? kStarColor : StreakColor{std::max(mMultiplier, 0) - 1};
  SetColor(mMultFrameMat, color);
  if (!mMultGlowMesh) return;
  if (color == kUnlit) {
    mMultGlowMesh->SetShowing(false);
  } else if (mMultGlowMesh->Mat()) {
    mMultGlowMesh->SetShowing(true);
    SetColor(mMultGlowMesh->Mat(), color);
  }
}

void DuviStreakDisplay::SetColor(RndMat* mat, StreakColor color) {
  if (!mColorAnim || !mat) return;
  Vtn::Color value = mat->GetColor();
  mColorAnim->ColorKeys().AtFrame(static_cast<float>(color), value);
  mat->SetColor(value);
}

// Lost streaks

void DuviStreakDisplay::OnBlownStreak(int index) {
  SetIndicator(index, true);
  mBlownUntil[index == 0 ? 0 : 1] = TheTaskMgr->VideoSeconds() + mBlownDisplayTime;
}

void DuviStreakDisplay::Poll() {
  for (int i = 0; i < kNumIndicators; ++i) {
    if (!mBlownUntil[i] || TheTaskMgr->VideoSeconds() <= *mBlownUntil[i]) continue;
    mBlownUntil[i].reset();
    SetIndicator(i, false);
  }
}

void DuviStreakDisplay::SetIndicator(int index, bool blown) {
  RndMesh* mesh = index == 0 ? mBlownMesh1 : mBlownMesh2;
  if (!blown) SetListedMat(mesh, mLedMats, kUnlit);
  if (blown && mesh) mesh->SetMat(mBlownMat);
}

void DuviStreakDisplay::ClearIndicators() {
  for (int i = 0; i < kNumIndicators; ++i) SetIndicator(i, false);
}
