// Before it saves, the screen sends characters and bands to the online service, and shows what that
// has not accepted.

#include <algorithm>

#include "game/band/profile/ProfileMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/online/gateway/EntityUploader.h"
#include "game/online/gateway/UploadErrorMgr.h"

void SaveScreen::BeginUpload() {
  mProfilesToUpload = IsReasonToUpload() ? TheProfileMgr->GetAll() : std::vector<Profile*>();
  SetState(kUploadNext);
}

void SaveScreen::UploadNextProfile() {
  Profile* profile = mProfilesToUpload.front();
  mProfilesToUpload.erase(mProfilesToUpload.begin());
  mAwaitingUpload = true;
  TheEntityUploader->UpdateFromProfile(profile, this);
}

bool SaveScreen::OnUploadAnswer(const OrbhallOpCompleteMsg& answer) {
  mAwaitingUpload = false;
  if (mState != kUploading) return true;
  mUploadErrors.clear();
  if (answer.CallerValue().Type() == kDataArray) {
    for (const DataNode& node : answer.CallerValue().Array()->Nodes()) {
      const DataArrayPtr error = node.Array();
      if (TheUploadErrorMgr->ShouldDisplayUploadError(error->Int(0), error->Str(1))) {
        mUploadErrors.push_back(error);
      }
    }
  }
  const bool onlyUnsent = mUploadErrors.size() == 1 &&
                          mUploadErrors.front()->Int(0) == OrbhallOpCompleteMsg::kNotLoggedIn;
  const bool quiet = Property("is_meta_loading").Bool() || answer.GetCode() != 0 ||
                     mUploadErrors.empty() || onlyUnsent;
  SetState(quiet ? kUploadNext : kUploadErrorStart);
  return true;
}

void SaveScreen::ShowUploadErrors() {
  const int count = static_cast<int>(mUploadErrors.size());
  if (count == 1) return SetState(kUploadErrorView);
  Handle(Message("update_upload_error_start", count), true);
}

void SaveScreen::ShowUploadError(int index) {
  const int count = static_cast<int>(mUploadErrors.size());
  mErrorIndex = std::clamp(index, 0, count - 1);
  Handle(Message("update_upload_error_view", mUploadErrors[mErrorIndex], mErrorIndex, count), true);
}

void SaveScreen::OnUploadErrorButton(std::string_view button) {
  if (mState == kUploadErrorStart) {
    SetState(button == "option1.btn" ? kUploadErrorView : kUploadFinish);
  } else if (button == "option1.btn") {
    ShowUploadError(mErrorIndex - 1);
  } else if (button == "option2.btn") {
    ShowUploadError(mErrorIndex + 1);
  } else {
    SetState(kUploadFinish);
  }
}
