#pragma once

#include <array>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/MsgSource.h"
#include "engine/os/input/JoypadData.h"
#include "engine/system/Timer.h"
#include "game/band/users/DuviUserMgr.h"

class DuviUI;
struct ButtonDownMsg;
class ButtonMsg;
struct ButtonUpMsg;

/// Who may drive the front end. Scripts use these numbers.
enum InputLimitType : int {
  kInputLimitNone = 0,
  kInputLimitLocalParticipants = 1,
  kInputLimitLeader = 2,  ///< The participants here, and only while the leader is one of them.
};

/// The gate between the controllers and the screens, which scripts know as "input_mgr". It swallows
/// a button message by answering it, and lets it through by leaving it unhandled. It also sees that
/// the players' controllers stay connected, and raises "pad_lost" when one does not.
class InputMgr : public MsgSource {
 public:
  /// Makes TheInputMgr, after TheDuviUI.
  static void Init();
  static void Terminate();

  /// `ui` may be null.
  InputMgr(DuviUserMgr& users, DuviUI* ui);

  DataNode Handle(DataArray* msg, bool warn) override;

  void Reset();
  void SetLimit(InputLimitType limit);
  /// Only this user drives the front end; null lifts that.
  void SetUser(DuviUser* user);
  DuviUser* GetUser() const { return mUser; }
  void SetNetworkBusy(bool busy) { mNetworkBusy = busy; }
  /// The song has paused. The others may still be playing, so for a moment only that pad's presses
  /// and the Start buttons count.
  void LetOthersSettle(int pad);
  /// Who gets the presses of pads that have no user.
  void SetInvalidMessageSink(Vtn::Object* sink) { mInvalidMessageSink = sink; }
  void ClearInvalidMessageSink() { mInvalidMessageSink = nullptr; }

  /// The pad's user. There are more pads than users, so one without takes over the user of somebody
  /// who does not take part; null if everybody does.
  DuviUser* GiveUserTo(int pad) const;

  /// Whom the keyboard speaks for while nobody here plays on it, since each page names its keys;
  /// null for a press of any other kind, or if nobody here takes part.
  DuviUser* LeaderAtKeyboard(const ButtonMsg& msg) const;

  /// Whether this machine only follows the front end of another.
  bool AllowRemoteExit() const;
  /// Whether everybody who matters has the right controller. With `fix`, a user who lacks it takes
  /// over a spare one.
  bool CheckControllers(bool fix);
  /// Whether somebody can drive the front end with that kind of controller.
  bool IsActiveAndConnected(ControllerType type) const;

  void ExportStatusChangedMsg() { Export(Message("input_status_changed")); }
  void ExportLimitChangedMsg() { Export(Message("input_limit_changed")); }

 private:
  DataNode OnButtonDown(const ButtonDownMsg& msg);
  DataNode OnButtonUp(const ButtonUpMsg& msg);
  DataNode OnJoypadConnect();
  bool OnSessionBusy();

  DataNode OnBarePadDown(const ButtonDownMsg& msg) const;

  bool HasEvent() const;
  bool IsLimited() const { return mUser || mLimit != kInputLimitNone; }
  bool AllowInput(int userNum) const;
  bool AllowInSession(const DuviUser& user) const;
  bool MayDrive(const DuviUser& user) const;
  bool IsRemoteExit(const ButtonDownMsg& msg) const;
  bool IsAllowedNonLeaderOption(const ButtonDownMsg& msg) const;
  bool IsStillPlaying(const ButtonDownMsg& msg) const;
  bool IsDoubleStrum(JoypadButton button, int userNum);

  bool HasValidController(const DuviUser& user, ControllerType type) const;
  void RepairController(const DuviUser& user) const;
  void ReportLostPad(const DuviUser& user) const;

  DuviUserMgr& mUsers;
  DuviUI* mUI = nullptr;
  InputLimitType mLimit = kInputLimitNone;
  ObjPtr<DuviUser> mUser{this};
  bool mNetworkBusy = false;
  Timer mSincePause;  ///< Stopped until the first.
  int mPausingPad = kNoPad;
  std::array<Timer, kMaxUsers> mSinceStrum;  ///< Stopped until the user's first.
  ObjPtr<Vtn::Object> mInvalidMessageSink{this};
};

extern InputMgr* TheInputMgr;
