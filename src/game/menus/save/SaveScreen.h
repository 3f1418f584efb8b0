#pragma once

#include "engine/os/save/MCContainer.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Timer.h"
#include "game/band/profile/ProfileSaveState.h"
#include "game/menus/save/FirstTimeFlags.h"
#include "game/menus/shell/DuviScreen.h"

class DuviUser;
class Profile;
struct JoypadConnectionMsg;
struct JoypadReassignMsg;
struct MCResultMsg;
struct OrbhallOpCompleteMsg;
struct UIComponentSelectDoneMsg;

/// The screen "save_screen", through which every save and load runs. Its property "mode" names the
/// job. It is a state machine of dialogs: a state asks the screen's script to show one, by a
/// message such as "update_save_failed", and moves on by the button picked, "option1.btn" or
/// another. At the end the script gets "toggle_SD_NAND_check" the first time and "on_done" after
/// that, and leaves.
class SaveScreen : public DuviScreen {
 public:
  enum Mode : int { kAutoload = 0, kUploadAndSave = 1, kManualSave = 2, kManualLoad = 3 };

  enum State : int {
    kIdle,
    kStart,
    // Loading
    kAutoloadBegin,
    kAutosaveWarning,
    kAutoloadLoad,
    kAutoloadLoading,
    kManualLoadBegin,
    kManualLoadConfirmUnsaved,
    kManualLoadStart,
    kManualLoading,
    kManualLoadDone,
    kAfterLoad,
    // Uploading
    kUploadBegin,
    kUploadNext,
    kUploadShow,
    kUploading,
    kUploadErrorStart,
    kUploadErrorView,
    kUploadFinish,
    // Saving
    kManualSaveBegin,
    kSaveOverwrite,
    kSaveNew,
    kSaving,
    kSaveLoadSucceeded,
    kSaveLoadFailed,
    // Questions and errors
    kCreateSavePrompt,
    kConfirmOverwrite,
    kSaveObsolete,
    kSaveFuture,
    kLoadCorrupt,
    kSaveCorrupt,
    kNotEnoughSpace,
    kNotEnoughInodes,
    kConfirmContinueNoSave,
    kSaveFailed,
    kSaveDisabledByCheat,
    kLoadFailed,
    kManualLoadNoFile,
    kAutosaveDisabled,
    kDisableSaving,
    kSystemCorrupt,
    kSystemMaxed,
    kFolderInUse,
    // Leaving
    kQuit,
    kAbort,
    kDone,
    kExiting,
  };

  OBJ_CLASS_NAME("SaveScreen")
  SaveScreen();
  ~SaveScreen() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter(UIScreen* from) override;
  void Exit(UIScreen* to) override;
  bool Exiting() override { return mState == kExiting || DuviScreen::Exiting(); }
  void Poll() override;

  State GetState() const { return mState; }
  bool IsReasonToAutoload() const;
  static bool IsReasonToAutosave(bool countUploads);
  static bool IsReasonToUpload();
  static bool AutosaveIsEnabled();
  /// Saves what has changed, if anything has, without this screen.
  static MCResult SaveChanges();

 private:
  /// Whether no modifier has switched it off.
  static bool SavingIsOn();

  // The state machine, in SaveScreenStates.cpp
  void SetState(State state);
  void RunEntryAction();
  void PollState();
  void StartJob();
  void BeginAutoload();
  void BeginManualLoad();
  void BeginManualSave();
  void BeginAutosave();
  /// Without a pause or a question. What fails stays a reason to autosave.
  void SaveUnseen();
  /// Tells the profile and the options what storage now holds of them.
  void Complete(ProfileSaveState state);
  State StateAfterJob() const;
  void Finish();
  void OnButtonPicked(std::string_view button);
  void OnResult(const MCResultMsg& msg);
  void OnPadLostDisableAutosave();

  // Uploading, in SaveScreenUpload.cpp
  void BeginUpload();
  void UploadNextProfile();
  bool OnUploadAnswer(const OrbhallOpCompleteMsg& answer);
  void ShowUploadErrors();
  void ShowUploadError(int index);
  void OnUploadErrorButton(std::string_view button);

  // Input, and the user whose save it is
  bool IsIgnoringInput() const;
  DataNode OnButtonDown();
  DataNode OnComponentSelect();
  DataNode OnComponentSelectDone(const UIComponentSelectDoneMsg& msg);
  void LockToCurrentUser();
  void RestoreUserLock();
  void UpdateJoypadConnectionState();
  void OnPadLostDismissed();
  DataNode OnJoypadConnect(const JoypadConnectionMsg& msg);
  bool OnInviteAccepted(const InviteAcceptedMsg& msg);
  void OnJoypadReassign(const JoypadReassignMsg& msg);
  void OnSigninChanged();

  int mMode = kAutoload;
  State mState = kIdle;
  State mSelectState = kIdle;  ///< In which the latest select began.
  State mReturnState = kIdle;  ///< From kConfirmContinueNoSave.
  Timer mStateTimer;
  int mStateFrames = 0;
  MCResult mResult = kMCSuccess;
  bool mOverwrite = false;
  String mDialogTitle;

  std::vector<Profile*> mProfilesToUpload;
  std::vector<DataArrayPtr> mUploadErrors;  ///< Each is (code name).
  int mErrorIndex = 0;
  bool mAwaitingUpload = false;  ///< The screen does not leave before the answer.

  bool mFirstDone = true;
  bool mAutosaveWarningShown = false;
  FirstTimeFlags mFirstTime;

  ObjPtr<DuviUser> mUser{this};
  ObjPtr<DuviUser> mSavedInputUser{this};
  bool mUserLocked = false;
  bool mPadLost = false;
  std::optional<InviteAcceptedMsg> mDeferredInvite;
  bool mRecheckPending = false;  ///< The pad could not be checked while the session was disabled.
};
