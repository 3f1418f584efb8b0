#include "engine/beatmatch/matcher/TrackWatcher.h"

#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/DrumTrackWatcherImpl.h"
#include "engine/beatmatch/matcher/GuitarTrackWatcherImpl.h"
#include "engine/beatmatch/matcher/JoypadTrackWatcherImpl.h"
#include "engine/system/Debug.h"

namespace {

std::unique_ptr<TrackWatcherImpl> NewTrackWatcherImpl(const TrackWatcherSetup& setup,
                                                      Symbol controllerType) {
  const Symbol kind = ControllerKind(controllerType);
  if (kind == "guitar" || kind == "joypad_guitar") {
    return std::make_unique<GuitarTrackWatcherImpl>(setup);
  }
  if (kind != "joypad") Fatal("The controller %s is of the unknown kind %s", controllerType, kind);
  if (setup.drumStyle) return std::make_unique<DrumFillTrackWatcherImpl>(setup);
  return std::make_unique<JoypadTrackWatcherImpl>(setup);
}

}  // namespace

TrackWatcher::TrackWatcher(const TrackWatcherSetup& setup, Symbol controllerType)
    : mSetup(setup), mImpl(NewTrackWatcherImpl(setup, controllerType)) {}

void TrackWatcher::ReplaceImpl(Symbol controllerType) {
  const TrackWatcherState state = mImpl->SaveState();
  mImpl = NewTrackWatcherImpl(mSetup, controllerType);
  mImpl->LoadState(state);
}
