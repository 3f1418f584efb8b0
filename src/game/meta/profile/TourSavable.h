#pragma once

#include "game/meta/profile/ProfileSaveState.h"

/// The mix-in of a profile's characters and bands: what of them is still to be saved or uploaded.
class TourSavable {
 public:
  enum DirtyFlags : int { kDirtySave = 1, kDirtyUpload = 2, kDirtyName = 4, kDirtyMotto = 8 };

  void SetDirty(bool on, int flags) { mDirty = on ? mDirty | flags : mDirty & ~flags; }
  bool IsDirtySave() const { return mDirty & kDirtySave; }
  bool IsDirtyUpload() const { return mDirty & kDirtyUpload; }
  /// The online service has yet to approve the name.
  bool IsNameUnchecked() const { return mDirty & kDirtyName; }
  // TODO(online): hold a new attempt back for a while after the last, and track secondary data.
  bool IsUploadNeeded() const { return IsDirtyUpload(); }

  void SaveLoadComplete(ProfileSaveState state) {
    if (state == kSaveStateValid) SetDirty(false, kDirtySave);
  }

 protected:
  ~TourSavable() = default;

  int mDirty = kDirtySave | kDirtyUpload;
};
