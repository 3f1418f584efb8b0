#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/movie/Movie.h"
#include "engine/rnd/movie/RndTexMovie.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "mkdisc/movie/MovieWriter.h"
#include "support/rnd/PictureTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr Rgba kTopColors[] = {{200, 30, 30}, {30, 200, 30}, {30, 30, 200}};
constexpr double kFrameMs = 101;

testing::Matcher<Picture::Color> IsFrame(int frame) {
  return IsColor(kTopColors[frame].r, kTopColors[frame].g, kTopColors[frame].b, 10);
}

class MovieTest : public PictureTest {
 protected:
  MovieTest()
      : PictureTest({
            .objects =
                R"((TexMovie (superclasses Draw Poll) (types (other (change_file "clip.ogv")))))",
            .other = "(videos (stream_begin {set $event begin}) (stream_end {set $event end}))",
        }) {
    mDisc.Write("clip.ogv", Clip(40));
    mMovie.SetAnamorphic(true);
  }

  /// Three frames at 10 a second. The top half has the frame's colour and the rest is black.
  static String Clip(int width, bool grey = false) {
    const auto paint = [](int frame, std::span<Rgba> pixels) {
      std::ranges::fill(pixels.first(pixels.size() / 2), kTopColors[frame]);
    };
    const std::vector<uint8_t> bytes = *mkdisc::EncodeMovie({.width = width,
                                                             .height = 24,
                                                             .numFrames = 3,
                                                             .framesPerSecond = 10,
                                                             .grey = grey,
                                                             .paint = paint});
    return {bytes.begin(), bytes.end()};
  }

  bool Begin(std::string_view file, bool loop = false, bool preload = false) {
    return mMovie.Begin(file, true, loop, preload, false);
  }

  Picture::Color TopColor() {
    return Draw([this] { mMovie.Draw(); }).At(0.1f, 0.2f);
  }

  Movie mMovie;
};

TEST_F(MovieTest, ShowsEachFrameInItsTimeAndEnds) {
  ASSERT_TRUE(Begin("clip.ogv"));
  EXPECT_EQ(Script("$event").Sym(), Symbol("begin"));
  EXPECT_TRUE(mMovie.Poll());
  StepMs(kFrameMs / 2);
  EXPECT_TRUE(mMovie.Poll());
  EXPECT_THAT(TopColor(), IsFrame(0));
  EXPECT_THAT(At(0, -5), IsBlack());

  StepMs(kFrameMs / 2);
  EXPECT_TRUE(mMovie.Poll());
  EXPECT_THAT(TopColor(), IsFrame(1));
  StepMs(kFrameMs);
  EXPECT_FALSE(mMovie.Poll());
  EXPECT_THAT(TopColor(), IsFrame(2));
}

TEST_F(MovieTest, APreloadedLoopGoesRoundWithoutItsFile) {
  ASSERT_TRUE(Begin("clip.ogv", true, true));
  EXPECT_FALSE(mMovie.Ready());
  EXPECT_TRUE(mMovie.Poll());
  while (!mMovie.Ready()) TheLoadMgr->Poll();
  mDisc.Write("clip.ogv", "");

  for (int i = 0; i < 8; ++i, StepMs(kFrameMs)) {
    ASSERT_TRUE(mMovie.Poll());
    EXPECT_THAT(TopColor(), IsFrame(i % 3));
  }
  mMovie.End();
  EXPECT_EQ(Script("$event").Sym(), Symbol("end"));
  EXPECT_FALSE(mMovie.Poll());
}

TEST_F(MovieTest, AGreyMovieIsDrawnFromItsLuma) {
  mDisc.Write("grey.ogv", Clip(40, true));
  ASSERT_TRUE(Begin("grey.ogv") && mMovie.Poll());
  EXPECT_THAT(TopColor(), IsColor(81, 81, 81));
}

TEST_F(MovieTest, GivesUpOnMoviesThatCannotBePlayed) {
  const String clip = Clip(40);
  mDisc.Write("junk.ogv", clip.substr(0, 100));
  mDisc.Write("wide.ogv", Clip(Movie::kMaxWidth + 16));
  mDisc.Write("cut.ogv", clip.substr(0, clip.size() - 1));

  EXPECT_FALSE(Begin("none.ogv"));
  EXPECT_FALSE(Begin("junk.ogv"));
  EXPECT_FALSE(Begin("wide.ogv"));
  EXPECT_TRUE(Begin("cut.ogv", true) && mMovie.Poll());
  StepMs(2 * kFrameMs);
  EXPECT_FALSE(mMovie.Poll());
  EXPECT_TRUE(Begin("none.ogv", false, true));
  while (!mMovie.Ready()) TheLoadMgr->Poll();
  EXPECT_FALSE(mMovie.Poll());
  EXPECT_THAT(mWarnings.Take(),
              ElementsAre(HasSubstr("not found"), HasSubstr("no movie"), HasSubstr("wider"),
                          HasSubstr("damaged"), HasSubstr("not found")));
}

TEST(MovieFramingTest, FitsThePictureToTheScreen) {
  const struct {
    Vector2 movie;
    Movie::Framing framing;
    Vector2 size;
  } kCases[] = {
      {{640, 360}, {.fillWidth = true}, {608, 342}},
      {{720, 480}, {.fillWidth = true}, {608, 456}},
      {{640, 360}, {}, {608, 456}},
      {{640, 480}, {.fillWidth = true, .anamorphic = true}, {608, 343.5f}},
      {{640, 480}, {.anamorphic = true}, {807.1f, 456}},
      {{640, 480}, {.anamorphic = true, .widescreen = true}, {608, 456}},
      {{640, 480}, {.widescreen = true}, {506.7f, 456}},
  };
  for (const auto& [movie, framing, size] : kCases) {
    const Vtn::Rect rect = Movie::PictureRect(movie, {608, 456}, framing);
    EXPECT_NEAR(rect.w, size.x, 0.1);
    EXPECT_NEAR(rect.h, size.y, 0.1);
    EXPECT_NEAR(rect.x, (608 - size.x) / 2, 0.1);
    EXPECT_NEAR(rect.y, (456 - size.y) / 2, 0.1);
  }
}

class TexMovieTest : public MovieTest {
 protected:
  RndTexMovie& LoadScreen(std::string_view fields) {
    LoadScene(MakeString(R"(
      (Tex "screen.tex" (width 40) (height 24) (tex_type rendered))
      (Mat "screen.mat" (diffuse_tex "screen.tex") (use_environ FALSE) (z_mode disable))
      (TexMovie "movie" (output_texture "screen.tex") %s))",
                         fields));
    return Get<RndTexMovie>("movie");
  }

  /// Draws the texture on the right of the screen.
  Picture::Color TopOfTexture() {
    return Draw([this] {
             Scene().DrawShowing();
             TheRnd->DrawRectScreen({0.5f, 0, 0.5f, 1}, {}, &Get<RndMat>("screen.mat"));
           })
        .At(0.75f, 0.2f);
  }
};

TEST_F(TexMovieTest, PlaysIntoItsTextureWhileItsSceneIsActive) {
  RndTexMovie& movie = LoadScreen(R"((type other) (movie_file "none.ogv"))");
  EXPECT_FALSE(movie.IsPlaying());
  movie.Enter();
  movie.Poll();
  EXPECT_THAT(TopOfTexture(), IsFrame(0));
  EXPECT_THAT(At(-15.5f, 8.8f), IsBlack()) << "where the frame was drawn on its way";

  movie.SetProperty("draw_pre_clear", 0);
  StepMs(kFrameMs);
  movie.Poll();
  EXPECT_THAT(TopOfTexture(), IsFrame(1));
  movie.Exit();
  EXPECT_FALSE(movie.IsPlaying());
}

TEST_F(TexMovieTest, APreloadPlaysUntilItsTextureGoes) {
  RndTexMovie& movie = LoadScreen(R"((preload TRUE) (movie_file "clip.ogv"))");
  while (!TheLoadMgr->IsIdle()) TheLoadMgr->Poll();
  movie.Poll();
  movie.Exit();
  EXPECT_TRUE(movie.IsPlaying());
  delete &Get<RndTex>("screen.tex");
  EXPECT_FALSE(movie.IsPlaying());
}

TEST_F(TexMovieTest, WritesTheRecordThatItReads) {
  const char kFields[] = R"((movie_file "clip.ogv") (loop FALSE) (draw_order 2))";
  MemStream out;
  LoadScreen(kFields).Save(out);
  const SceneContainer scene = mScenes.Compile(MakeString(
      R"((RndDir "root") (Tex "screen.tex") (TexMovie "m" (output_texture "screen.tex") %s))",
      kFields));
  EXPECT_EQ(out.TakeBytes(), scene.records.back().bytes);
}

}  // namespace
