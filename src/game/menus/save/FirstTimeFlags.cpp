#include "game/menus/save/FirstTimeFlags.h"

#include "game/band/profile/ProfileMgr.h"

namespace {

/// The mark after the instruments' says that there were options to load.
constexpr int kOptionsExist = kControllerNone;

}  // namespace

void FirstTimeFlags::Init(ControllerType starter) {
  mInstruments = {};
  mCalibrate = mPending;
  if (!mPending || starter == kControllerNone) return;
  TheProfileMgr->SetPlayedBefore(starter);
  mInstruments[starter] = true;
}

void FirstTimeFlags::Load() {
  if (!std::exchange(mPending, false)) return;
  if (!TheProfileMgr->GetPlayedBefore(kOptionsExist)) {
    TheProfileMgr->SetPlayedBefore(kOptionsExist);
    return;
  }
  for (int type = 0; type < kControllerNone; ++type) {
    mInstruments[type] &= !TheProfileMgr->GetPlayedBefore(type);
    if (mInstruments[type]) TheProfileMgr->SetPlayedBefore(type);
  }
  mCalibrate = false;
}
