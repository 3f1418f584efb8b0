#include "game/hud/widgets/AwardRow.h"

#include "engine/math/SongTime.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

void PlayOnce(RndAnimatable& anim, float delay, float period) {
  anim.SetFrame(anim.StartFrame(), 1);
  anim.Animate(0, false, delay, RndAnimatable::k30FpsUI, anim.StartFrame(), anim.EndFrame(), period,
               1, Symbol());
}

void JumpToEnd(RndAnimatable* anim) {
  if (!anim) return;
  anim->StopAnimation();
  anim->SetFrame(anim->EndFrame(), 1);
}

}  // namespace

AwardRow::AwardRow(Vtn::Object* owner)
    : mAnim(owner),
      mIconLabel(owner),
      mTextLabel(owner),
      mSfx(owner),
      mSuccessGroup(owner),
      mFailGroup(owner),
      mSuccessLabel(owner),
      mFailLabel(owner),
      mMomentSfx(owner) {}

bool AwardRow::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<AwardRow> kProperties{
      {"anim", &AwardRow::mAnim},
      {"icon_label", &AwardRow::mIconLabel},
      {"icon_label_str", &AwardRow::mIconText},
      {"text_label", &AwardRow::mTextLabel},
      {"text_label_str", &AwardRow::mText},
      {"text_label_start", &AwardRow::mTextStart},
      {"text_label_end", &AwardRow::mTextEnd},
      {"sfx", &AwardRow::mSfx},
      {"active", &AwardRow::mActive},
      {"moment_success_group", &AwardRow::mSuccessGroup},
      {"moment_fail_group", &AwardRow::mFailGroup},
      {"moment_name", &AwardRow::mMomentName},
      {"moment_success_label", &AwardRow::mSuccessLabel},
      {"moment_fail_label", &AwardRow::mFailLabel},
      {"moment_str", &AwardRow::mMomentText},
      {"moment_end", &AwardRow::mMomentEnd},
      {"moment_sfx", &AwardRow::mMomentSfx},
      {"moment_state", &AwardRow::mMomentState},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void AwardRow::Save(BinStream& out) const {
  out << mAnim << mIconLabel << mIconText << mTextLabel << mText << mTextStart << mTextEnd << mSfx
      << mActive;
  out << mSuccessGroup << mFailGroup << mMomentName << mSuccessLabel << mFailLabel << mMomentText
      << mMomentEnd << mMomentSfx << mMomentState;
}

void AwardRow::Load(BinStream& in, int rev) {
  in >> mAnim >> mIconLabel >> mIconText >> mTextLabel >> mText >> mTextStart >> mTextEnd;
  if (rev >= 3) in >> mSfx;
  in >> mActive;
  if (rev >= 1) {
    in >> mSuccessGroup >> mFailGroup;
    if (rev >= 4) in >> mMomentName >> mSuccessLabel >> mFailLabel;
    in >> mMomentText >> mMomentEnd;
    if (rev >= 3) in >> mMomentSfx;
    in >> mMomentState;
  }
  mActive = false;
  mMomentState = kNoMoment;
}

void AwardRow::Fill(std::string_view iconText, std::string_view text, Sequence* sfx, int start,
                    int end) {
  mActive = true;
  mIconText = iconText;
  mText = text;
  mTextStart = start;
  mTextEnd = end;
  mSfx = sfx;
}

void AwardRow::SetMoment(Symbol name, std::string_view text, int end, Sequence* sfx, bool success) {
  mMomentName = name;
  mMomentText = text;
  mMomentEnd = end;
  mMomentSfx = sfx;
  mMomentState = success ? kSuccess : kFailure;
}

RndGroup* AwardRow::MomentGroup() const {
  return mMomentState == kSuccess ? mSuccessGroup : mFailGroup;
}

void AwardRow::Stage(float now, float start, const Pace& pace) {
  if (mAnim) PlayOnce(*mAnim, start - now, pace.anim);
  if (mIconLabel) mIconLabel->SetLocalized(mIconText);
  mTimes.anim = start;
  mTimes.text = start + (mAnim ? pace.anim : 0);
  mTimes.moment = mTimes.text + (StageText() ? pace.count : 0);
  mTimes.momentText = mTimes.end = mTimes.moment;
  mMomentPending = mMomentState != kNoMoment;
  if (mMomentPending) StageMoment(now, pace);
}

bool AwardRow::StageText() {
  if (!mTextLabel) return false;
  mCountPending = true;
  const bool counts = mTextStart != mTextEnd && mTextEnd != kNoCount;
  mTextLabel->SetLocalized(counts ? DuviLabel::FormatCount(mText, mTextStart) : mText);
  return counts;
}

void AwardRow::StageMoment(float now, const Pace& pace) {
  if (RndGroup* group = MomentGroup()) PlayOnce(*group, mTimes.moment - now, pace.moment);
  mTimes.momentText = mTimes.moment + pace.moment;
  mTimes.end = mTimes.momentText + pace.count;
  DuviLabel* label = mMomentState == kSuccess ? mSuccessLabel : mFailLabel;
  if (label) label->SetTextToken(mMomentName);
}

void AwardRow::Poll(float now, const Pace& pace) {
  const bool entered = mActive && mTimes.anim <= now;
  Show(mIconLabel, entered);
  Show(mTextLabel, entered);
  if (mActive && mTextLabel) {
    if (mCountPending && mTimes.text <= now) {
      StartText(pace.count);
    } else if (mMomentPending && mTimes.momentText <= now) {
      StartMomentText(pace.count);
    }
  }
  Show(mSuccessGroup, now > mTimes.moment && mMomentState == kSuccess);
  Show(mFailGroup, now > mTimes.moment && mMomentState == kFailure);
}

void AwardRow::StartText(float countSeconds) {
  if (mSfx) mSfx->Play();
  if (mTextStart != mTextEnd) CountOrShow(mTextStart, mTextEnd, countSeconds, mText);
  mCountPending = false;
}

void AwardRow::StartMomentText(float countSeconds) {
  if (mMomentSfx) mMomentSfx->Play();
  CountOrShow(mTextEnd == kNoCount ? 0 : mTextEnd, mMomentEnd, countSeconds, mMomentText);
  mMomentPending = false;
}

void AwardRow::CountOrShow(int from, int to, float seconds, const String& text) {
  if (to != kNoCount) {
    mTextLabel->Count(from, to, seconds * kMsPerSecond, text);
  } else {
    mTextLabel->SetLocalized(text);
    mTextLabel->ClearCount();
  }
}

// A row that does not count keeps its steps pending, so its sounds still play.
void AwardRow::Skip() {
  mTimes = {};
  JumpToEnd(mAnim);
  JumpToEnd(MomentGroup());
  if (mTextLabel && mTextStart != mTextEnd) SkipText();
}

void AwardRow::SkipText() {
  if (mMomentPending) {
    CountOrShow(mTextEnd, mMomentEnd, 0, mMomentText);
  } else if (mCountPending) {
    CountOrShow(mTextStart, mTextEnd, 0, mText);
  }
  mCountPending = mMomentPending = false;
  mTextLabel->FinishCount();
}
