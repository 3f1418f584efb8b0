#include "engine/synth/stream/StreamTest.h"

namespace {

class BinkReaderTest : public StreamTest {
 protected:
  /// A movie's sound is an Ogg stream, as a song's is behind its header.
  static String Movie(const mkdisc::AudioClip& clip) {
    const String song = MoggFile(clip);
    return song.substr(song.find("OggS"));
  }
};

TEST_F(BinkReaderTest, PlaysEveryTrackFromAnyStartToTheVeryEnd) {
  mDisc.Write("song.bik", Movie(MakeTones({300, 500, 800, 1300}, 2, 0.1f, 48000)));
  for (const float startMs : {0.0f, 400.0f, 1500.0f}) {
    SCOPED_TRACE(startMs);
    Open(startMs);
    PlayWhenReady();
    mAudio.Run(2000 - startMs - 20);
    for (const double hz : {300, 500, 800, 1300}) EXPECT_NEAR(mAudio.ToneLevel(hz), 0.1, 0.015);
    mAudio.Run(200);
    EXPECT_LT(mAudio.Peak(), 0.001);
    mAudio.Run(4000);
    EXPECT_TRUE(mStream->IsFinished());
  }
}

TEST_F(BinkReaderTest, AFileThatCannotBePlayedFailsTheStream) {
  const String whole = Movie(MakeTones({300}, 0.5));
  const std::vector<double> tooMany(17, 300);
  for (const String& file :
       {String("no movie"), whole.substr(0, whole.size() - 50), Movie(MakeTones(tooMany, 0.1))}) {
    mDisc.Write("song.bik", file);
    Open();
    mAudio.Run(500);
    EXPECT_TRUE(mStream->Fail());
    EXPECT_EQ(mWarnings.Take().size(), 1u);
  }
}

}  // namespace
