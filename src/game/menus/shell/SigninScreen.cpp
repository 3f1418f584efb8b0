#include "game/menus/shell/SigninScreen.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/InputMgr.h"

DataNode SigninScreen::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SigninScreen> kMessages{
      {SigninChangedMsg::kType, &SigninScreen::OnSigninChanged},
      {UIChangedMsg::kType, &SigninScreen::OnUIChanged},
  };
  return kMessages.Dispatch<DuviScreen>(*this, msg, warn);
}

void SigninScreen::Enter(UIScreen* from) {
  DuviScreen::Enter(from);
  ThePlatformMgr->AddSink(this);
  const auto flag = [this](Symbol name) { return FindProperty(name).value_or(0).Bool(); };
  mMustNotBeAGuest = flag("must_not_be_a_guest");
  mMustBeOnline = flag("must_be_online");
  mMustBeMultiplayerCapable = flag("must_be_multiplayer_capable");
  mHandleSignOuts = flag("handle_sign_outs");
  mLimitUserSignin = flag("limit_user_signin");
}

void SigninScreen::Exit(UIScreen* to) {
  ThePlatformMgr->RemoveSink(this);
  DuviScreen::Exit(to);
}

bool SigninScreen::IsBarredAsGuest(const DuviUser& user) const {
  return mMustNotBeAGuest && ThePlatformMgr->IsUserAGuest(&user);
}

SigninScreen::Outcome SigninScreen::OutcomeFor(const DuviUser& user) const {
  if (IsBarredAsGuest(user)) return kGuest;
  if (mMustBeOnline && !ThePlatformMgr->IsSignedIntoLive(user.GetPadNum())) return kNotOnline;
  if (mMustBeMultiplayerCapable && !ThePlatformMgr->UserHasOnlinePrivilege(&user)) {
    return kNotMultiplayerCapable;
  }
  return kSignedIn;
}

void SigninScreen::OnSigninChanged(const SigninChangedMsg& msg) {
  static constexpr const char* kHandlers[] = {"", "on_signed_into_guest", "on_not_online",
                                              "on_not_multiplayer_capable", "on_signed_in"};
  Outcome outcome = kNoOutcome;
  for (const DuviUser* user : TheDuviUserMgr->GetLocalDuviUsers()) {
    if (mLimitUserSignin && user != TheInputMgr->GetUser()) continue;
    const int pad = user->GetPadNum();
    if (pad < 0 || !(msg.SignedInMask() & msg.ChangedMask() & (1u << pad))) continue;
    outcome = std::max(outcome, OutcomeFor(*user));
    mChangedWhileMenuShowing = false;
  }
  if (outcome != kNoOutcome) Handle(Message(kHandlers[outcome]), true);
  mChangedWhileMenuShowing |= ThePlatformMgr->IsGuideShowing();
}

void SigninScreen::OnUIChanged(const UIChangedMsg& msg) {
  if (msg.Showing()) return;
  const DuviUser* user = TheInputMgr->GetUser();
  const bool changed = std::exchange(mChangedWhileMenuShowing, false);
  if (changed && mHandleSignOuts && user && !ThePlatformMgr->IsUserSignedIn(user)) {
    Handle(Message("on_signed_out"), true);
  } else {
    ReEvaluateState();
  }
}

void SigninScreen::ReEvaluateState() {
  const DuviUser* user = TheInputMgr->GetUser();
  if (!user || !ThePlatformMgr->IsUserSignedIn(user) || IsBarredAsGuest(*user)) return;
  const int pad = user->GetPadNum();
  if ((mMustBeOnline && ThePlatformMgr->IsSignedIntoLive(pad)) ||
      (mMustBeMultiplayerCapable && ThePlatformMgr->HasOnlinePrivilege(pad))) {
    Handle(Message("on_signed_in"), true);
  }
}
