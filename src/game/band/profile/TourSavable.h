#pragma once

#include <cstdint>
#include <optional>

#include "engine/system/Timer.h"
#include "game/band/profile/ProfileSaveState.h"

/// The mix-in of a profile's characters and bands: what of them is still to be saved or uploaded.
class TourSavable {
 public:
  enum DirtyFlags : int {
    kDirtySave = 1,
    kDirtyUpload = 2,
    kDirtyName = 4,
    kDirtyMotto = 8,
    kDirtyUploadSec = 16,  ///< Secondary data, which changes often: a character's money.
  };
  /// The least time between two attempts to upload it.
  static constexpr int64_t kUploadIntervalMs = 60'000;

  void SetDirty(bool on, int flags) { mDirty = on ? mDirty | flags : mDirty & ~flags; }
  /// Of DirtyFlags.
  int GetDirty() const { return mDirty; }
  bool IsDirtySave() const { return mDirty & kDirtySave; }
  bool IsDirtyUpload() const { return mDirty & kDirtyUpload; }
  void SaveLoadComplete(ProfileSaveState state) {
    if (state == kSaveStateValid) SetDirty(false, kDirtySave);
  }

  // Texts that the online service has yet to approve

  bool IsNameUnchecked() const { return mDirty & kDirtyName; }
  bool IsMottoUnchecked() const { return mDirty & kDirtyMotto; }
  /// `flag` is kDirtyName or kDirtyMotto.
  void SetUnchecked(bool unchecked, int flag) {
    if (unchecked != ((mDirty & flag) != 0)) SetDirty(true, kDirtySave);
    SetDirty(unchecked, flag);
  }
  /// The player has given it another text. That need not wait for its turn to be uploaded.
  void TextChanged(int flag) {
    SetUnchecked(true, flag);
    mLastAttemptMs.reset();
  }

  // Uploading

  bool IsUploadNeeded() const { return IsDirtyUpload() && MayAttemptUpload(); }
  bool IsUploadSecNeeded() const { return (mDirty & kDirtyUploadSec) && MayAttemptUpload(); }
  void UploadAttempted() { mLastAttemptMs = SystemMs(); }
  void UploadComplete() { FinishUpload(kDirtyUpload); }
  void UploadSecComplete() { FinishUpload(kDirtyUploadSec); }

 protected:
  ~TourSavable() = default;

  int mDirty = kDirtySave | kDirtyUpload;

 private:
  bool MayAttemptUpload() const {
    return !mLastAttemptMs || SystemMs() - *mLastAttemptMs >= kUploadIntervalMs;
  }
  void FinishUpload(int flag) {
    SetDirty(false, flag);
    SetDirty(true, kDirtySave);
    UploadAttempted();
  }

  std::optional<int64_t> mLastAttemptMs;
};
