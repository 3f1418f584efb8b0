#include "engine/os/stream/MemStream.h"
#include "engine/rnd/movie/RndMovie.h"
#include "engine/rnd/texture/RndTex.h"
#include "mkdisc/movie/MovieWriter.h"
#include "support/rnd/PictureTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr int32_t kMagic = 0x5349565F;
constexpr int kFrameBytes = 16 * 16 / 2;

/// The parameter is whether the movie streams.
class RawVideoTest : public PictureTest, public testing::WithParamInterface<bool> {
 protected:
  /// Every byte of a frame is its number, from 1.
  RndMovie& LoadMovie(std::initializer_list<int32_t> header, int frames) {
    MemStream out;
    for (const int32_t field : header) out << field;
    for (int i = 0; i < frames * kFrameBytes; ++i) out << static_cast<uint8_t>(1 + i / kFrameBytes);
    const std::vector<uint8_t> bytes = out.TakeBytes();
    mDisc.Write("clip.xbvwii", String(bytes.begin(), bytes.end()));
    LoadScene(MakeString(R"((Tex "t") (Movie "m" (movie_file "clip.xbv") (tex "t") (stream %i)))",
                         GetParam()));
    return Get<RndMovie>("m");
  }

  int ShownFrame() {
    RndBitmap bitmap;
    Get<RndTex>("t").LockBitmap(bitmap, RndTex::kLockRead);
    const int frame = bitmap.Pixels()[kFrameBytes - 1] - 1;
    Get<RndTex>("t").UnlockBitmap();
    return frame;
  }
};

TEST_P(RawVideoTest, ShowsTheFrameOfItsAnimationInAnyOrder) {
  RndMovie& movie = LoadMovie({kMagic, 1, 16, 16, 5, 8}, 5);
  EXPECT_EQ(movie.EndFrame(), 5);
  EXPECT_EQ(ShownFrame(), 0);
  const std::pair<float, int> kSteps[] = {{1, 1}, {2, 2},    {2.5f, 2}, {3, 3}, {4, 4},
                                          {5, 0}, {7.5f, 2}, {3, 3},    {-1, 4}};
  for (const auto& [frame, shown] : kSteps) {
    movie.SetFrame(frame, 1);
    EXPECT_EQ(ShownFrame(), shown) << "at " << frame;
  }
}

TEST_P(RawVideoTest, ReadsTheOldHeader) {
  LoadMovie({16, 16, 2, 0, 0, 0, 0, 0}, 2).SetFrame(1, 1);
  EXPECT_EQ(ShownFrame(), 1);
}

TEST_P(RawVideoTest, ReportsFramesThatDoNotFitTheTextureOrTheFile) {
  LoadMovie({kMagic, 1, 16, 16, 1, 4}, 2);
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("do not fit")));
  EXPECT_EQ(LoadMovie({kMagic, 1, 32768, 32768, 8, 8}, 1).EndFrame(), 0);
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("damaged")));
}

TEST_P(RawVideoTest, OldRecordsLoopUnlessTheyStream) {
  LoadScene(MakeString(
      R"((Movie "m" (with_layout (revision 5) (base Anim) (string) (ref) (bool stream %i))))",
      GetParam()));
  EXPECT_EQ(Get<RndMovie>("m").Loop(), !GetParam());
}

TEST_P(RawVideoTest, ShowsWhatTheDataCompilerPainted) {
  const auto paint = [](int frame, std::span<Rgba> pixels) {
    std::ranges::fill(pixels, frame ? Rgba{0, 0, 248} : Rgba{248, 0, 0});
  };
  const std::vector<uint8_t> bytes =
      mkdisc::EncodeTextureVideo({.width = 16, .height = 16, .numFrames = 2, .paint = paint});
  mDisc.Write("clip.xbvwii", String(bytes.begin(), bytes.end()));
  LoadScene(MakeString(R"((Tex "t") (Movie "m" (movie_file "clip.xbv") (tex "t") (stream %i)))",
                       GetParam()));
  for (const Rgba color : {Rgba{248, 0, 0, 255}, Rgba{0, 0, 248, 255}}) {
    RndBitmap shown;
    Get<RndTex>("t").LockBitmap(shown, RndTex::kLockRead);
    EXPECT_EQ(shown.PixelColor(15, 15), color);
    Get<RndTex>("t").UnlockBitmap();
    Get<RndMovie>("m").SetFrame(1, 1);
  }
}

INSTANTIATE_TEST_SUITE_P(WholeAndStreamed, RawVideoTest, testing::Bool());

}  // namespace
