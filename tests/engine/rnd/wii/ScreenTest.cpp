#include "Quad.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "support/rnd/PictureTest.h"

using testing::Not;

namespace {

using Screen = PictureTest;

constexpr Vtn::Color kRed{1, 0, 0, 1};
constexpr Vtn::Color kGreen{0, 1, 0, 1};

TEST_F(Screen, FadesARectangleAcrossOrDown) {
  const Picture& picture = Draw([] {
    TheRnd->DrawRectScreen({0, 0, 0.5f, 1}, kRed, nullptr, &kGreen);
    TheRnd->DrawRectScreen({0.5f, 0, 0.5f, 1}, kRed, nullptr, nullptr, &kGreen);
  });
  EXPECT_THAT(picture.At(0.125f, 0.9f), IsColor(191, 64, 0));
  EXPECT_THAT(picture.At(0.625f, 0.75f), IsColor(64, 191, 0));
}

TEST_F(Screen, DrawsLinesBetweenPointsOfTheWorld) {
  const Picture::Region line = Draw([] {
                                 TheRnd->DrawLine({-8, 0, 0}, {0, 0, 4.5f}, kRed);
                               }).BoundsOf(Not(IsBlack()));
  EXPECT_NEAR(line.x, 0.25, 0.01);
  EXPECT_NEAR(line.y, 0.25, 0.01);
  EXPECT_NEAR(line.width, 0.25, 0.01);
}

TEST_F(Screen, DrawsDebugTextAndSaysWhereItEnds) {
  const Picture& picture = Draw([] {
    EXPECT_EQ(TheRnd->DrawString("", {0, 100}, kRed), 110);
    EXPECT_EQ(TheRnd->DrawString("one\n", {304, 228}, kRed), 243);
    EXPECT_EQ(TheRnd->DrawString("one\ntwo \xff", {304, 228}, kRed), 253);
  });
  const Picture::Region text = picture.BoundsOf(Not(IsBlack()));
  EXPECT_NEAR(text.x, 0.5, 0.01);
  EXPECT_NEAR(text.y + text.height, 253.0 / 456, 0.02);
}

TEST_F(Screen, ConfinesACameraToItsRectangle) {
  LoadScene(R"((Cam "corner.cam" (screen_rect 0.5 0 0.5 0.5) (local (pos 0 -2 0)))
               (Mat "quad.mat" (use_environ FALSE)))" +
            Quad{});
  const Picture::Region seen = Draw([this] {
                                 Get<RndCam>("corner.cam").Select();
                                 Scene().DrawShowing();
                               }).BoundsOf(Not(IsBlack()));
  EXPECT_THAT(seen, testing::FieldsAre(0.5f, 0, 0.5f, 0.5f));
}

TEST_F(Screen, ShowsTheWorldAsSharplyAsWhatLiesOverIt) {
  LoadScene(R"((Mat "quad.mat" (use_environ FALSE)))" + Quad{.centre = {3.3f, 0, 1.2f}});
  const Picture::Region over = Draw().BoundsOf(IsColor(255, 255, 255));
  EXPECT_THAT(DrawWorld().BoundsOf(Not(IsBlack())),
              testing::FieldsAre(over.x, over.y, over.width, over.height));
}

TEST_F(Screen, ShowsAWorldOfTwoSlicesOnlyWhenItIsWhole) {
  LoadScene(R"((Mat "near.mat" (color 1 0 0)) (Mat "far.mat" (color 0 1 0)))" +
            Quad{.name = "near.mesh", .mat = "near.mat", .side = 4} +
            Quad{"far.mesh", "far.mat", {0, 1, 0}});
  const auto frame = [this](const char* mesh) {
    TheRnd->BeginDrawing();
    if (mesh) Get<RndDrawable>(mesh).Draw();
    TheRnd->EndDrawing();
    return Picture(TheWiiRnd->ReadScreen());
  };
  const auto isWhole = [](const Picture& picture) {
    return IsColor(255, 0, 0).Matches(picture.At(0.5f, 0.5f)) &&
           IsColor(0, 255, 0).Matches(picture.At(0.6f, 0.5f));
  };

  Script("{rnd tri_frame TRUE}");
  EXPECT_EQ(frame("near.mesh").Share(IsBlack()), 1);
  EXPECT_EQ(frame("far.mesh").Share(IsBlack()), 1);
  frame(nullptr);

  Script("{rnd tri_frame FALSE}");
  EXPECT_TRUE(isWhole(frame(nullptr))) << "the last picture stays while the next is drawn";
  frame(nullptr);
  EXPECT_EQ(frame(nullptr).Share(IsBlack()), 1);
}

// As when the window changes size, the surfaces lose what they hold.
TEST_F(Screen, KeepsTheLastPictureOfTheWorldWhenTheNextLosesASlice) {
  LoadScene(R"((Mat "quad.mat" (use_environ FALSE)))" + Quad{});
  DrawWorld();
  TheRnd->BeginDrawing();
  Scene().DrawShowing();
  TheRnd->EndDrawing();
  Script("{rnd smooth_edges TRUE}");
  TheRnd->BeginDrawing();
  TheRnd->EndDrawing();
  EXPECT_THAT(Picture(TheWiiRnd->ReadScreen()).At(0.5f, 0.5f), IsColor(255, 255, 255));
}

TEST_F(Screen, HoldsALockedPictureOfTheWorld) {
  DrawWorld([] {});
  TheRnd->SetProcAndLock(true);
  for (const Vtn::Color& color : {kRed, kGreen, kGreen}) {
    TheRnd->BeginDrawing();
    TheRnd->DrawRectScreen({0, 0, 1, 1}, color, nullptr);
    TheRnd->EndDrawing();
    EXPECT_THAT(Picture(TheWiiRnd->ReadScreen()).Average(), IsColor(255, 0, 0));
  }
}

TEST_F(Screen, KeepsItsPictureUnderAFrameThatLiesOverIt) {
  Draw([] { TheRnd->DrawRectScreen({0, 0, 1, 1}, kRed, nullptr); });
  TheWiiRnd->BeginDrawing(true);
  TheRnd->DrawRectScreen({0, 0, 0.5f, 1}, kGreen, nullptr);
  TheRnd->EndDrawing();
  EXPECT_THAT(Picture(TheWiiRnd->ReadScreen()).Average(), IsColor(128, 128, 0));
}

TEST_F(Screen, RunsTheShowingPreClearDrawsOnceEachInDrawOrder) {
  struct Logger : RndDrawable {
    Logger(float order, std::vector<float>& log) : log(log) { SetDrawOrder(order); }
    void DrawPreClear() override { log.push_back(DrawOrder()); }
    std::vector<float>& log;
  };
  std::vector<float> log;
  Logger last(3, log), first(1, log), hidden(2, log);
  hidden.SetShowing(false);
  for (Logger* logger : {&last, &first, &hidden, &last}) TheRnd->AddPreClearDraw(logger);
  TheRnd->AddPreClearDraw(std::make_unique<Logger>(0, log).get());
  Draw([] {});
  EXPECT_THAT(log, testing::ElementsAre(1, 3));
}

TEST_F(Screen, CountsWhatTheWorldDrew) {
  LoadScene(R"((Mat "quad.mat"))" + Quad{} + Quad{.name = "other.mesh"});
  Script("{rnd toggle_overlay stats}");
  TheRnd->BeginDrawing();
  Scene().DrawShowing();
  TheRnd->EndDrawing();
  ShowWorld();
  const std::vector<String>& lines = RndOverlay::Find("stats")->Lines();
  EXPECT_EQ(lines[0], "faces 4");
  EXPECT_EQ(lines[3], "reg_meshes 2");
}

}  // namespace
