#include <algorithm>

#include "engine/obj/ObjectDir.h"
#include "engine/os/System.h"
#include "engine/synth/SynthWii.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/sync/NetSync.h"

using enum SaveScreen::State;

namespace {

using State = SaveScreen::State;

// These keep each dialog up for long enough to be read.
constexpr float kStartDelayMs = 250;
constexpr int kOperationDelayFrames = 50;
constexpr float kMinSavingMs = 1000;

/// What a state shows, and where its buttons lead. kIdle is nowhere.
struct Dialog {
  State state = kIdle;
  const char* message = nullptr;
  State option1 = kIdle;
  State otherwise = kIdle;
};

constexpr Dialog kDialogs[] = {
    {kStart, "update_clear"},
    {kAutosaveWarning, "update_autoload_autosave_warning_wii", kAutoloadLoad, kAutoloadLoad},
    {kAutoloadLoad, "update_autoload_load"},
    {kManualLoadConfirmUnsaved, "update_manualload_confirm_unsaved", kManualLoadStart,
     kSaveLoadFailed},
    {kManualLoadStart, "update_autoload_load"},
    {kManualLoadDone, "update_manualload_done"},
    {kUploadShow, "update_upload"},
    {kSaveOverwrite, "update_save_saving_wii"},
    {kSaveNew, "update_save_saving_wii"},
    {kCreateSavePrompt, "update_create_save_prompt_wii", kSaveOverwrite, kConfirmContinueNoSave},
    {kConfirmOverwrite, "update_save_confirm_overwrite", kSaveOverwrite, kConfirmContinueNoSave},
    {kSaveObsolete, "update_autoload_obsolete", kSaveOverwrite, kConfirmContinueNoSave},
    {kSaveFuture, "update_autoload_future", kSaveOverwrite, kConfirmContinueNoSave},
    {kLoadCorrupt, "update_autoload_corrupt", kConfirmContinueNoSave, kSaveOverwrite},
    {kSaveCorrupt, "update_autosave_corrupt", kConfirmContinueNoSave, kSaveOverwrite},
    {kNotEnoughSpace, "update_save_not_enough_space_wii", kConfirmContinueNoSave, kQuit},
    {kNotEnoughInodes, "update_save_not_enough_inodes_wii", kConfirmContinueNoSave, kQuit},
    {kConfirmContinueNoSave, "update_confirm_continue_no_save_wii", kAutosaveDisabled},
    {kSaveFailed, "update_save_failed", kAutosaveDisabled, kAutosaveDisabled},
    {kSaveDisabledByCheat, "update_save_disabled_by_cheat", kAutosaveDisabled, kAutosaveDisabled},
    {kLoadFailed, "update_load_failed", kAutosaveDisabled, kAutosaveDisabled},
    {kManualLoadNoFile, "update_manualload_no_file", kAutosaveDisabled, kAutosaveDisabled},
    {kAutosaveDisabled, "update_autosave_disabled"},
    {kSystemCorrupt, "update_system_corrupt"},
    {kSystemMaxed, "update_system_maxed"},
    {kFolderInUse, "update_save_in_use", kDisableSaving, kDisableSaving},
    {kDone, "update_clear"},
};

/// Null for a state that leaves the dialog as it is.
const Dialog* DialogOf(State state) {
  const Dialog* dialog = std::ranges::find(kDialogs, state, &Dialog::state);
  return dialog == std::end(kDialogs) ? nullptr : dialog;
}

State StateAfterLoading(MCResult result, bool automatic) {
  switch (result) {
    case kMCSuccess:
      return kSaveLoadSucceeded;
    case kMCCorrupt:
      return kLoadCorrupt;
    case kMCNotEnoughSpace:
      return kNotEnoughSpace;
    case kMCFileNotFound:
      return automatic ? kCreateSavePrompt : kManualLoadNoFile;
    case kMCObsoleteVersion:
      return kSaveObsolete;
    case kMCFutureVersion:
      return kSaveFuture;
    case kMCNotEnoughInodes:
      return kNotEnoughInodes;
    case kMCSystemCorrupt:
      return automatic ? kSystemCorrupt : kLoadFailed;
    case kMCBusy:
    case kMCSystemMaxed:
      return automatic ? kSystemMaxed : kLoadFailed;
    default:
      return kLoadFailed;
  }
}

State StateAfterSaving(MCResult result) {
  switch (result) {
    case kMCSuccess:
      return kSaveLoadSucceeded;
    case kMCCorrupt:
      return kSaveCorrupt;
    case kMCNotEnoughSpace:
      return kNotEnoughSpace;
    case kMCFileExists:
      return kConfirmOverwrite;
    case kMCNotEnoughInodes:
      return kNotEnoughInodes;
    default:
      return kSaveFailed;
  }
}

/// That of whoever pressed a button on the title screen.
ControllerType StartingController() {
  const auto* title = ObjectDir::sMainDir->Find<Vtn::Object>("splash_panel", false);
  const std::optional<DataNode> last = title ? title->FindProperty("last_user") : std::nullopt;
  const auto* user = last ? last->Obj<DuviUser>() : nullptr;
  return user ? user->ConnectedControllerType() : kControllerNone;
}

}  // namespace

void SaveScreen::SetState(State state) {
  if (state == mState) return;
  const bool saves = state == kSaving || state == kSaveOverwrite || state == kSaveNew;
  if (state == kConfirmContinueNoSave) mReturnState = mState;
  mState = saves && !SavingIsOn() ? kSaveDisabledByCheat : state;
  mStateTimer.Restart();
  mStateFrames = 0;

  if (saves || state == kCreateSavePrompt) mDialogTitle = "Saving...";
  const State entered = mState;
  if (const Dialog* dialog = DialogOf(entered)) Handle(Message(dialog->message), true);
  // The script may have answered its own dialog.
  if (mState == entered) RunEntryAction();
}

void SaveScreen::RunEntryAction() {
  switch (mState) {
    case kStart:
      mUserLocked = false;
      mSavedInputUser = nullptr;
      break;
    case kAutoloadBegin:
      return BeginAutoload();
    case kManualLoadBegin:
      return BeginManualLoad();
    case kManualSaveBegin:
      return BeginManualSave();
    case kUploadBegin:
      return BeginUpload();
    case kUploadNext:
      return SetState(mProfilesToUpload.empty() ? kUploadFinish : kUploadShow);
    case kUploading:
      return UploadNextProfile();
    case kUploadErrorStart:
      return ShowUploadErrors();
    case kUploadErrorView:
      return ShowUploadError(0);
    case kUploadFinish:
      return BeginAutosave();
    case kAutoloadLoading:
    case kManualLoading:
      return TheMemcardMgr->OnLoadGame();
    case kAfterLoad:
      mFirstTime.Load();
      return SetState(TheProfileMgr->GlobalOptionsNeedsSave() ? kSaveOverwrite : kDone);
    case kSaveOverwrite:
    case kSaveNew:
      mOverwrite = mState == kSaveOverwrite;
      break;
    case kSaving:
      return TheMemcardMgr->OnSaveGame(mOverwrite);
    case kSaveLoadSucceeded:
      Complete(kSaveStateValid);
      return SetState(StateAfterJob());
    case kSaveLoadFailed:
      Complete(kSaveStateNoChange);
      return SetState(StateAfterJob());
    case kDisableSaving:
      Complete(kSaveStateValidNoSave);
      return SetState(StateAfterJob());
    case kAutosaveDisabled:
      return Complete(kSaveStateValidNoSave);
    case kManualLoadDone:
      return SetState(kDone);
    case kSystemCorrupt:
    case kSystemMaxed:
      // Nothing leads on from here; the window can still be closed.
      if (TheWiiSynth) TheWiiSynth->PauseVoices(true);
      break;
    case kQuit:
      return SystemRequestExit();
    case kDone:
      return Finish();
    default:
      break;
  }
}

void SaveScreen::PollState() {
  const bool shownEnough = ++mStateFrames > kOperationDelayFrames;
  switch (mState) {
    case kStart:
      if (mStateTimer.Ms() >= kStartDelayMs) StartJob();
      break;
    case kAutoloadLoad:
      if (shownEnough) SetState(kAutoloadLoading);
      break;
    case kManualLoadStart:
      if (shownEnough) SetState(kManualLoading);
      break;
    case kUploadShow:
      if (shownEnough) SetState(kUploading);
      break;
    case kSaveOverwrite:
    case kSaveNew:
      if (shownEnough) SetState(kSaving);
      break;
    case kSaving:
      if (mStateTimer.Ms() >= kMinSavingMs) SetState(StateAfterSaving(mResult));
      break;
    case kAbort:
      if (!mAwaitingUpload) SetState(kDone);
      break;
    case kExiting:
      if (!mAwaitingUpload) SetState(kIdle);
      break;
    default:
      break;
  }
}

void SaveScreen::StartJob() {
  const auto start = [this](const char* title, State first) {
    mDialogTitle = title;
    SetState(first);
  };
  switch (mMode) {
    case kAutoload:
      return start("Loading...", kAutoloadBegin);
    case kUploadAndSave:
      return start("Uploading...", kUploadBegin);
    case kManualSave:
      return start("Saving...", kManualSaveBegin);
    case kManualLoad:
      return start("Loading...", kManualLoadBegin);
    default:
      return SetState(kDone);
  }
}

void SaveScreen::BeginAutoload() {
  mFirstTime.Init(StartingController());
  if (!IsReasonToAutoload()) return SetState(kAfterLoad);
  SetState(std::exchange(mAutosaveWarningShown, true) ? kAutoloadLoad : kAutosaveWarning);
}

void SaveScreen::BeginManualLoad() {
  mUser = TheInputMgr->GetUser();
  const bool unsaved = TheProfileMgr->HasUnsavedDataForPad(mUser ? mUser->GetPadNum() : 0);
  SetState(unsaved ? kManualLoadConfirmUnsaved : kManualLoadStart);
}

void SaveScreen::BeginManualSave() {
  if (!SavingIsOn()) return SetState(kDone);
  mUser = TheInputMgr->GetUser();
  SetState(kSaveNew);
}

void SaveScreen::BeginAutosave() {
  mDialogTitle = "Saving...";
  SetState(IsReasonToAutosave(false) ? kSaveOverwrite : kDone);
}

void SaveScreen::SaveUnseen() {
  if (IsReasonToAutosave(false) && TheMemcardMgr->SaveGameInBackground()) Complete(kSaveStateValid);
}

void SaveScreen::Complete(ProfileSaveState state) {
  TheMemcardMgr->SaveLoadProfileComplete(mUser ? mUser->UserNum() : -1, state);
  TheProfileMgr->SetGlobalOptionsSaveState(state);
}

State SaveScreen::StateAfterJob() const {
  if (mMode == kAutoload) return kAfterLoad;
  return mMode == kManualLoad ? kManualLoadDone : kDone;
}

void SaveScreen::Finish() {
  // The script's way out must not be held up by a front end that has left the session's flow.
  const DataNode uiDisabled = TheNetSync->Property("ui_disabled");
  TheNetSync->SetProperty("ui_disabled", 0);
  Handle(Message(std::exchange(mFirstDone, false) ? "toggle_SD_NAND_check" : "on_done"), true);
  TheMemcardMgr->SaveLoadAllComplete();
  TheNetSync->SetProperty("ui_disabled", uiDisabled);
}

void SaveScreen::OnButtonPicked(std::string_view button) {
  if (mState == kUploadErrorStart || mState == kUploadErrorView) return OnUploadErrorButton(button);
  const bool isFirstOption = button == "option1.btn";
  if (mState == kAutosaveDisabled) return SetState(StateAfterJob());
  if (mState == kConfirmContinueNoSave && !isFirstOption) return SetState(mReturnState);
  const Dialog* dialog = DialogOf(mState);
  if (!dialog || dialog->option1 == kIdle) return;
  SetState(isFirstOption ? dialog->option1 : dialog->otherwise);
}

void SaveScreen::OnResult(const MCResultMsg& msg) {
  if (mState == kSaving) {
    mResult = msg.Result();
  } else if (mState == kAutoloadLoading || mState == kManualLoading) {
    const bool automatic = mState == kAutoloadLoading;
    SetState(TheMemcardMgr->OwnsFolder() ? StateAfterLoading(msg.Result(), automatic)
                                         : kFolderInUse);
  }
}

void SaveScreen::OnPadLostDisableAutosave() {
  constexpr State kAnswerable[] = {
      kSaveObsolete, kSaveFuture,          kConfirmOverwrite,         kNotEnoughSpace,
      kSaveFailed,   kSaveDisabledByCheat, kManualLoadConfirmUnsaved, kManualLoadNoFile,
      kLoadFailed,   kLoadCorrupt};
  mPadLost = false;
  if (std::ranges::count(kAnswerable, mState) > 0) SetState(kDisableSaving);
}
