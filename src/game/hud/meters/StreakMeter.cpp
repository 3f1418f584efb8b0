#include "game/hud/meters/StreakMeter.h"

#include "engine/math/Rotation.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

// Widths, in frames of the meter's animation.
constexpr float kMarginWidth = 4;
constexpr float kDigitWidths[] = {3.1f, 1.3f, 2.1f, 2.2f, 2.3f, 2.3f, 2.3f, 2.2f, 2.2f, 2.2f};
constexpr float kTimesWidth = 1.8f;

}  // namespace

float StreakMeter::StringToFrame(std::string_view text) {
  float frame = kMarginWidth;
  for (char c : text) {
    if (c >= '0' && c <= '9') frame += kDigitWidths[c - '0'];
    if (c == 'x') frame += kTimesWidth;
  }
  return frame;
}

DataNode StreakMeter::Handle(DataArray* msg, bool warn) {
  static const MessageTable<StreakMeter> kMessages{
      {"set_multiplier", &StreakMeter::SetMultiplier},
      {"set_duvi_multiplier", &StreakMeter::SetDuviMultiplier},
      {"break_streak", &StreakMeter::BreakStreak},
      {"star_deploy", &StreakMeter::Overdrive},
      {"star_deploy_stop", &StreakMeter::EndOverdrive},
      {"reset", &StreakMeter::Reset},
      {"set_wipe", &StreakMeter::SetWipe},
      {"super_streak", &StreakMeter::GlowBlue},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool StreakMeter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<StreakMeter> kProperties{
      {"streak_multiplier", &StreakMeter::mStreakMultiplier},
      {"duvi_multiplier", &StreakMeter::mDuviMultiplier},
      {"max_multiplier", &StreakMeter::mMaxMultiplier},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void StreakMeter::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* meter = dynamic_cast<const StreakMeter*>(from);
  if (!meter) return;
  mStreakMultiplier = meter->mStreakMultiplier;
  mDuviMultiplier = meter->mDuviMultiplier;
  mMaxMultiplier = meter->mMaxMultiplier;
  mNewStreakTrig = meter->mNewStreakTrig;
  mEndStreakTrig = meter->mEndStreakTrig;
  mShowBlueTrig = meter->mShowBlueTrig;
  mMeterAnim = meter->mMeterAnim;
  mMultiplierText = meter->mMultiplierText;
  mWipeAnim = meter->mWipeAnim;
  mStarDeployTrig = meter->mStarDeployTrig;
  mEndOverdriveTrig = meter->mEndOverdriveTrig;
  mResetTrig = meter->mResetTrig;
}

void StreakMeter::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  in >> mStreakMultiplier >> mDuviMultiplier >> mMaxMultiplier;
  if (!IsProxy()) {
    in >> mNewStreakTrig >> mEndStreakTrig >> mShowBlueTrig >> mMeterAnim >> mMultiplierText;
    in >> mWipeAnim >> mStarDeployTrig >> mEndOverdriveTrig >> mResetTrig;
  }
  RndDir::PreLoad(in);
}

void StreakMeter::SyncObjects() {
  const bool audible = !mParts.GameMode() || mParts.ModeFlag("play_streak_sfx");
  mNewStreakTrig =
      mParts.Find<EventTrigger>(audible ? "new_streak.trig" : "new_streak_silent.trig");
  mEndStreakTrig = mParts.Find<EventTrigger>("end_streak.trig");
  mShowBlueTrig = mParts.Find<EventTrigger>("show_blue.trig");
  mBreakOverdriveTrig = mParts.Find<EventTrigger>("break_overdrive.trig");
  mMeterAnim = mParts.Find<RndTransAnim>("multi-meter_anim.tnm");
  mMultiplierText = mParts.Find<RndText>("multiplier.txt");
  mWipeAnim = mParts.Find<RndMatAnim>("meter_wipe.mnm");
  mStarDeployTrig = mParts.Find<EventTrigger>("star_deploy.trig");
  mEndOverdriveTrig = mParts.Find<EventTrigger>("end_overdrive.trig");
  mStarDeployStopTrig = mParts.Find<EventTrigger>("star_deploy_stop.trig");
  mResetTrig = mParts.Find<EventTrigger>("reset.trig");
  RndDir::SyncObjects();
}

void StreakMeter::Reset() { Fire(mResetTrig); }

void StreakMeter::SetMultiplier(int multiplier) {
  if (multiplier == mStreakMultiplier || multiplier > mMaxMultiplier) return;
  mStreakMultiplier = multiplier;
  if (multiplier > 1) Fire(mNewStreakTrig);
  MultiplierChanged();
}

void StreakMeter::SetDuviMultiplier(int multiplier) {
  if (multiplier == mDuviMultiplier) return;
  mDuviMultiplier = multiplier;
  if (mCombined) Fire(mNewStreakTrig);
  MultiplierChanged();
}

void StreakMeter::BreakStreak() {
  mStreakMultiplier = 1;
  Fire(GetMultiplierToShow() > 1 ? mBreakOverdriveTrig : mEndStreakTrig);
  MultiplierChanged();
}

void StreakMeter::MultiplierChanged() {
  if (const int shown = GetMultiplierToShow(); shown > 1) UpdateMultiplierText(shown);
}

void StreakMeter::UpdateMultiplierText(int multiplier) {
  const String text = MakeString("%dx", multiplier);
  if (mMeterAnim) {
    const float start = mMultiplierText && mMultiplierText->Showing() ? mMeterAnim->Frame() : 0;
    mMeterAnim->Animate(start, StringToFrame(text), mMeterAnim->Units(), 0, 0);
  }
  if (!mMultiplierText) return;
  mMultiplierText->SetShowing(true);
  mMultiplierText->SetText(text);
}

void StreakMeter::GlowBlue() { Fire(mShowBlueTrig); }

void StreakMeter::Overdrive() { Fire(mStarDeployTrig); }

void StreakMeter::EndOverdrive() {
  Fire(mStreakMultiplier > 1 ? mStarDeployStopTrig : mEndOverdriveTrig);
}

void StreakMeter::SetWipe(float frame) {
  if (mWipeAnim) mWipeAnim->SetFrame(frame, 1);
}

void StreakMeter::SetPitch(float degrees) {
  Vector3 angles;
  Vector3 scale;
  MakeEulerScale(LocalXfm().m, angles, scale);
  angles.x = degrees * kRadiansPerDegree;
  SetLocalRot(Scaled(MakeRotMatrix(angles, true), scale));
}
