#include "game/menus/overlays/HelpBarWidget.h"

#include <algorithm>

#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/menus/shell/DuviUI.h"

namespace {

constexpr int kTransparentFrame = 50;
constexpr int kNearlyHiddenFrame = 90;
// The frames of a cross-fade.
constexpr int kSwapFrame = 50;
constexpr int kSwitchEnd = 100;

}  // namespace

void HelpBarWidget::Bind(const UIPanel& bar, std::string_view name, const Timing& timing) {
  const auto find = [&]<class T>(ObjPtr<T>& object, std::string_view format) {
    object = bar.FindInScene<T>(MakeString(format, name), false);
  };
  *this = {};
  mTiming = &timing;
  find(mGroup, "%s.grp");
  find(mUpdateAnim, name == "start" ? "%s_update.in" : "%s_update.tnm");
  if (name == "waiting" || name == "start") {
    find(mLabel, "%s.lbl");
    find(mInAnim, "%s_in.grp");
  } else if (name == "state_confirm" || name == "view_modify") {
    find(mLabel, "%s_text.lbl");
    find(mIcons[0], "%s_icon.lbl");
  } else {
    find(mLabel, "%s_text.lbl");
    find(mIcons[0], "%s_icon_fret.lbl");
    find(mIcons[1], "%s_icon_drum.lbl");
    find(mIcons[2], "%s_icon_vocal.lbl");
    if (mIcons[2]) mIconBaseX = mIcons[2]->LocalXfm().v.x;
  }
  RefreshLook();
}

UILabel* HelpBarWidget::Label() const { return mLabel; }

void HelpBarWidget::Update(Symbol token, bool store, Symbol next) {
  if (store) {
    mStoredToken = token;
    mStoredNext = next;
  }
  if (!mTiming || (store && TheDuviUI->HasEvent())) return;
  mPendingToken = next;
  mPendingPolls = mTiming->switchFrames;
  if (!token.Null()) Show(token);
  mShown = !token.Null();
  RefreshLook();
}

void HelpBarWidget::Show(Symbol token) {
  if (!mShown || mFadeFrame > kNearlyHiddenFrame) {
    if (mLabel) mLabel->SetTextToken(token);
  } else if (token != mToken) {
    mSwitching = true;
    // A text that is fading in turns round and fades out again from where it is.
    if (mSwitchFrame >= kSwapFrame)
      mSwitchFrame = std::min(kSwitchEnd - mSwitchFrame, kSwapFrame - 1);
  }
  mToken = token;
}

void HelpBarWidget::UpdateAnim() {
  if (!mTiming) return;
  if (!mPendingToken.Null() && --mPendingPolls == 0) Update(mPendingToken, true, mToken);
  Fade();
  if (mSwitching) CrossFade();
}

void HelpBarWidget::Fade() {
  const int target = mShown && mEnabled ? kShownFrame : kHiddenFrame;
  if (mFadeFrame == target) return;
  mFadeFrame += std::clamp(target - mFadeFrame, -mTiming->animSpeed, mTiming->animSpeed);
  RefreshLook();
}

void HelpBarWidget::CrossFade() {
  const int before = std::exchange(mSwitchFrame, mSwitchFrame + mTiming->animSpeed);
  if (mLabel && before < kSwapFrame && mSwitchFrame >= kSwapFrame) mLabel->SetTextToken(mToken);
  if (mSwitchFrame >= kSwitchEnd) {
    mSwitching = false;
    mSwitchFrame = 0;
  }
  if (mUpdateAnim) mUpdateAnim->SetFrame(mSwitchFrame, 1);
}

void HelpBarWidget::RefreshLook() {
  const int frame = std::max(mFadeFrame, 0);
  if (mInAnim) {
    mInAnim->SetFrame(frame, 1);
  } else {
    const float alpha = 1 - std::min(static_cast<float>(frame) / kTransparentFrame, 1.0f);
    if (mLabel) mLabel->SetAlpha(alpha);
    for (UILabel* icon : mIcons) {
      if (icon) icon->SetAlpha(alpha);
    }
  }
  if (mGroup) mGroup->SetShowing(mFadeFrame != kHiddenFrame);
}
