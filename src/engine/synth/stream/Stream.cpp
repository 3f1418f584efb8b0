#include "engine/synth/stream/Stream.h"

#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"

Stream::Stream() {
  mFaders.AddLocal(kDefaultFader);
  mFaders.Add(TheSynth->MasterFader());
}

void Stream::SetVolume(float db) { mFaders.FindLocal(kDefaultFader)->SetVal(db); }
