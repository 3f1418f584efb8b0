#include "engine/os/stream/BufStream.h"
#include "engine/synth/stream/WaveFile.h"
#include "support/EngineTest.h"

namespace {

using namespace std::string_literals;
using WaveFileTest = EngineTest;

std::string Int(uint32_t value) {
  return {char(value), char(value >> 8), char(value >> 16), char(value >> 24)};
}

std::string Chunk(const char* id, const std::string& data) {
  return id + Int(data.size()) + data + std::string(data.size() % 2, '\0');
}

std::string Cue(int id, int position) { return Int(id) + Int(position) + std::string(16, '\0'); }

const std::string kMonoFormat =
    Chunk("fmt ", "\1\0\1\0"s + Int(16000) + Int(32000) + "\2\0\x10\0"s);

TEST_F(WaveFileTest, WritesAMonoFile) {
  const int16_t samples[] = {0x0102, -2};
  ASSERT_TRUE(WriteWav(mDisc.PathOf("take.wav"), 16000, samples));
  EXPECT_EQ(mDisc.Read("take.wav"),
            Chunk("RIFF", "WAVE" + kMonoFormat + Chunk("data", "\2\1\xfe\xff")));
}

TEST_F(WaveFileTest, AnExtensibleHeaderNamesTheRealFormat) {
  const std::string format =
      Chunk("fmt ", "\xFE\xFF\1\0"s + Int(16000) + Int(32000) + "\2\0\x10\0"s + "\x16\0\x10\0"s +
                        Int(4) + "\1\0\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71"s);
  const std::string file = Chunk("RIFF", "WAVE" + format + Chunk("data", "1234"));
  BufStream in(file.data(), file.size(), true);
  const WaveFile wave(in);
  EXPECT_TRUE(wave.IsPcm16());
  EXPECT_EQ(wave.NumSamples(), 2);
}

TEST_F(WaveFileTest, ReadsOnlyTheMarkersThatTheChunksHold) {
  const std::string cues =
      Chunk("cue ", Int(1'000'000) + Cue(2, 3000) + Cue(1, 1000) + Cue(3, 2000));
  const std::string labels =
      Chunk("LIST", "adtl" + Chunk("labl", Int(2) + "verse\0"s) + Chunk("labl", "x") +
                        Chunk("labl", Int(1) + "intro"));
  const std::string file =
      Chunk("RIFF", "WAVE" + labels + kMonoFormat + cues + Chunk("data", "12345"));

  BufStream in(file.data(), file.size(), true);
  const WaveFile wave(in);
  EXPECT_EQ(wave.NumSamples(), 2);
  EXPECT_THAT(wave.Markers(),
              testing::ElementsAre(WaveFileMarker{1000, 1, "intro"}, WaveFileMarker{2000, 3, ""},
                                   WaveFileMarker{3000, 2, "verse"}));
}

}  // namespace
