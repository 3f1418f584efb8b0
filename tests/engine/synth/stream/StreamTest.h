#pragma once

#include <memory>

#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "support/audio/AudioTest.h"

/// Opens a stream on the file "song" and brings it to the point of playing.
class StreamTest : public AudioTest {
 protected:
  using AudioTest::AudioTest;

  Stream& Open(float startMs = 0) {
    mStream = TheSynth->NewStream("song", startMs);
    return *mStream;
  }

  /// The recording then begins with the stream's first sample.
  void PlayWhenReady() {
    for (int i = 0; i < 100 && !mStream->IsReady(); ++i) mAudio.Run(16);
    ASSERT_TRUE(mStream->IsReady());
    mStream->Play();
    mAudio.Clear();
  }

  std::unique_ptr<Stream> mStream;
};
