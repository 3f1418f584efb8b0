#pragma once

#include "game/menus/shell/DuviScreen.h"

class DuviUser;
struct SigninChangedMsg;
struct UIChangedMsg;

/// While it is up, it tells its script what becomes of the players' sign-ins: "on_signed_in",
/// "on_signed_into_guest", "on_not_online", "on_not_multiplayer_capable" or "on_signed_out". Its
/// type says what counts, with the flags "must_not_be_a_guest", "must_be_online",
/// "must_be_multiplayer_capable", "handle_sign_outs" and "limit_user_signin".
class SigninScreen : public DuviScreen {
 public:
  OBJ_CLASS_NAME("SigninScreen")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;

  /// Checks once more whether the input user can go online.
  void ReEvaluateState();

 private:
  /// Among several players, the latest of these prevails.
  enum Outcome : int { kNoOutcome, kGuest, kNotOnline, kNotMultiplayerCapable, kSignedIn };

  Outcome OutcomeFor(const DuviUser& user) const;
  bool IsBarredAsGuest(const DuviUser& user) const;
  void OnSigninChanged(const SigninChangedMsg& msg);
  void OnUIChanged(const UIChangedMsg& msg);

  bool mMustNotBeAGuest = false;
  bool mMustBeOnline = false;
  bool mMustBeMultiplayerCapable = false;
  bool mHandleSignOuts = false;
  bool mLimitUserSignin = false;
  bool mChangedWhileMenuShowing = false;
};
