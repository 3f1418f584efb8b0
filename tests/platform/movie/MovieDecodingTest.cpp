#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "mkdisc/movie/MovieWriter.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "platform/movie/MovieAudio.h"
#include "platform/movie/MoviePlayback.h"
#include "platform/movie/MovieSource.h"
#include "support/fuzz/Fuzz.h"
#include "support/fuzz/OggPages.h"

namespace platform {
namespace {

constexpr int kRate = 16000;

/// One second of movie. Its first track has a tone in the first half, and its second in the second.
class MovieDecodingTest : public testing::Test, public MovieSource {
 protected:
  MovieDecodingTest() {
    mkdisc::MovieRecipe recipe{.width = 18, .height = 10, .numFrames = 10, .framesPerSecond = 10};
    recipe.paint = [](int frame, std::span<Rgba> pixels) { pixels[frame].r = 255; };
    recipe.sound = {kRate, {2, std::vector<float>(kRate)}};
    for (int i = 0; i < kRate; ++i)
      recipe.sound.channels[2 * i / kRate][i] = std::sin(i / 5.0f) / 2;
    mBytes = *mkdisc::EncodeMovie(recipe);
    Clock::SetStepped(true);
  }
  ~MovieDecodingTest() override { Clock::SetStepped(false); }

  int ReadAt(int offset, std::span<uint8_t> bytes) override {
    const int count = std::min(bytes.size(), mBytes.size() - offset);
    std::copy_n(mBytes.begin() + offset, count, bytes.begin());
    return count;
  }

  std::vector<uint8_t> mBytes;
};

TEST_F(MovieDecodingTest, GivesThePictureWithoutItsPadding) {
  const auto video = MovieVideo::Open(*this);
  while (video->DecodeFrame()) {
  }
  EXPECT_TRUE(video->Ended());
  EXPECT_EQ(video->FramesDecoded(), 10);
  const MovieVideo::Picture picture = video->GetPicture();
  EXPECT_EQ(std::pair(picture.luma.width, picture.luma.height), std::pair(18, 10));
  EXPECT_EQ(std::pair(picture.chromaRed.width, picture.chromaRed.height), std::pair(9, 5));
}

TEST_F(MovieDecodingTest, SeeksToTheVerySample) {
  const auto audio = MovieAudio::Open(*this);
  ASSERT_EQ(audio->NumTracks(), 2);
  EXPECT_EQ(audio->SampleRate(), kRate);
  std::vector<int16_t> track;
  while (audio->Decode(500) > 0) std::ranges::copy(audio->Track(1), std::back_inserter(track));
  ASSERT_EQ(std::ssize(track), kRate);
  EXPECT_FALSE(audio->Failed());

  for (const int sample : {12345, 15000, 9000}) {
    audio->Seek(sample);
    ASSERT_EQ(audio->Decode(1), 1);
    EXPECT_EQ(audio->Track(1).front(), track[sample]);
  }
}

TEST_F(MovieDecodingTest, SoundsItsTracksLeftAndRightInTimeRoundALoop) {
  Mixer mixer;
  StereoBlock heard{};
  mixer.SetPump({.listener = [&](const StereoBlock& block) { heard = block; }});
  const auto playback = MoviePlayback::Open(*this, &mixer, true);
  std::string sides;
  for (int ms = 0; ms < 3000; ms += 10) {
    ASSERT_NE(playback->Poll(), MoviePlayback::Progress::kDamaged);
    Clock::Step(10 * Clock::kNanosPerMilli);
    mixer.Poll();
    if (ms % 500 != 250) continue;
    if (std::ranges::max(heard.left) > 0.1f) sides += 'L';
    if (std::ranges::max(heard.right) > 0.1f) sides += 'R';
  }
  EXPECT_EQ(sides, "LRLRLR");
}

TEST_F(MovieDecodingTest, NoticesDamageAnywhere) {
  Mixer mixer;
  for (size_t at = 0; at < mBytes.size(); at += 37) {
    mBytes[at] ^= 0x40;
    const auto playback = MoviePlayback::Open(*this, &mixer, false);
    bool damaged = !playback;
    for (; !damaged && !playback->Ended(); Clock::Step(Clock::kNanosPerSecond / 2)) {
      damaged = playback->Poll() == MoviePlayback::Progress::kDamaged;
    }
    EXPECT_TRUE(damaged) << "in byte " << at;
    mBytes[at] ^= 0x40;
  }
}

using MovieFuzz = MovieDecodingTest;

TEST_F(MovieFuzz, PictureAndSound) {
  std::vector<uint8_t> shown;
  Fuzz({FuzzSeed(mBytes)}, [&](std::string_view file) {
    mBytes = FuzzBytes(Resealed(file));
    Mixer mixer;
    mixer.SetPump({});
    const auto playback = MoviePlayback::Open(*this, &mixer, true);
    for (int poll = 0; playback && poll < 4; ++poll) {
      if (playback->Poll() == MoviePlayback::Progress::kDamaged) return false;
      const MovieVideo::Picture picture = playback->Video().GetPicture();
      for (const auto& plane : {picture.luma, picture.chromaBlue, picture.chromaRed}) {
        shown.assign(plane.rows.begin(), plane.rows.end());
      }
      mixer.Poll();
      Clock::Step(Clock::kNanosPerSecond * 2 / 5);
    }
    return playback != nullptr;
  });
}

}  // namespace
}  // namespace platform
