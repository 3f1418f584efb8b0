#include <functional>

#include "StreamTest.h"
#include "engine/synth/stream/WaveFile.h"

namespace {

struct Damage {
  const char* what;
  std::function<void(std::string&)> apply;
};

/// Overwrites the little-endian field at an offset.
template <class T = int32_t>
std::function<void(std::string&)> Put(size_t offset, T value) {
  return [=](std::string& file) {
    for (size_t i = 0; i < sizeof value; ++i) file[offset + i] = static_cast<char>(value >> 8 * i);
  };
}

class DamagedAudioTest : public StreamTest {
 protected:
  void ExpectFailureAndThenSilence() {
    for (int i = 0; i < 30; ++i) mAudio.Run(16);
    mStream->Play();
    mAudio.Clear();
    mAudio.Run(9000);
    EXPECT_TRUE(mStream->Fail());
    EXPECT_EQ(mWarnings.Take("Can't play audio stream"), 1);
    EXPECT_LT(mAudio.Peak(9000), 0.45) << "noise";
    EXPECT_EQ(mAudio.Peak(3500), 0);
  }

  void ExpectEachFails(const char* name, const std::string& good, std::span<const Damage> cases) {
    for (const Damage& damage : cases) {
      SCOPED_TRACE(damage.what);
      std::string file = good;
      damage.apply(file);
      mDisc.Write(name, file);
      Open();
      ExpectFailureAndThenSilence();
    }
  }
};

TEST_F(DamagedAudioTest, AMoggFails) {
  const std::string good = MoggFile(MakeTones({500, 900}, 5));
  const size_t ogg = good.find("OggS");
  const size_t latePage = good.find("OggS", good.size() * 9 / 10);
  const Damage cases[] = {
      {"empty", [](std::string& file) { file.clear(); }},
      {"negative offset", Put(4, -100)},
      {"offset beyond the file", Put(4, 1 << 30)},
      {"offset into the map", Put(4, 24)},
      {"no granularity", Put(12, 0)},
      {"no entries", Put(16, 0)},
      {"too many entries", Put(16, 1 << 28)},
      {"entry beyond the file", Put(28, 1 << 30)},
      {"identification header", Put(ogg + 40, 0)},
      {"codebooks", Put(ogg + 1000, 0x55aa55aa)},
      {"cut in the headers", [&](std::string& file) { file.resize(ogg + 58); }},
      {"cut in a page", [&](std::string& file) { file.resize(latePage + 100); }},
      {"a page's contents", Put(latePage + 60, 0x55aa55aa)},
      {"a page missing",
       [&](std::string& file) {
         file.erase(latePage, file.find("OggS", latePage + 1) - latePage);
       }},
  };
  ExpectEachFails("song.mogg", good, cases);
}

TEST_F(DamagedAudioTest, AWaveFails) {
  WriteWav(mDisc.PathOf("song.wav"), 44100, std::vector<int16_t>(1000, 20000));
  const Damage cases[] = {
      {"empty", [](std::string& file) { file.clear(); }},
      {"no format", Put(12, 0)},
      {"no data", Put(36, 0)},
      {"compressed", Put<int16_t>(20, 2)},
      {"no channels", Put<int16_t>(22, 0)},
      {"six channels", [](std::string& file) { file[22] = 6, file[32] = 12; }},
      {"no rate", Put(24, 0)},
      {"absurd rate", Put(24, INT32_MAX)},
      {"no block align", Put<int16_t>(32, 0)},
      {"8 bits", Put<int16_t>(34, 8)},
  };
  ExpectEachFails("song.wav", mDisc.Read("song.wav"), cases);
}

TEST_F(DamagedAudioTest, AStreamThatCannotBeBuiltFails) {
  EXPECT_EQ(TheSynth->NewStream("song"), nullptr);
  mStream = TheSynth->NewBufStream({}, "flac");
  ExpectFailureAndThenSilence();

  mDisc.Write("song.mogg", MoggFile(MakeTones({500, 900}, 1)));
  Open().AddVirtualChannels(31);
  ExpectFailureAndThenSilence();
  EXPECT_EQ(mStream->GetNumChannels(), 0);

  mDisc.Write("mono.mogg", MoggFile(MakeTones({500}, 1)));
  for (const char* target : {"missing", "mono"}) {
    Open().SetJump(500, 0, target);
    ExpectFailureAndThenSilence();
  }
}

}  // namespace
