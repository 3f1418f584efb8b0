#include <epoxy/gl.h>
#include <gmock/gmock.h>

#include <thread>

#include "platform/gpu/Device.h"
#include "platform/gpu/SoftwareRenderer.h"
#include "platform/window/Window.h"

namespace platform::gpu {
namespace {

constexpr Size kLogical{32, 18};
constexpr Size kPixels{256, 144};
constexpr Color kRed{255, 0, 0, 255};
constexpr Color kGreen{0, 255, 0, 255};

MATCHER_P(IsNear, expected, "") {
  const auto near = [](int a, int b) { return std::abs(a - b) <= 2; };
  return near(arg.red, expected.red) && near(arg.green, expected.green) &&
         near(arg.blue, expected.blue);
}

Shading Textured() {
  Shading shading;
  shading.AddTexGen(TexGen::kUv);
  shading.AddStage({Just(Input::kTexture), Just(Input::kTexture)});
  return shading;
}

/// Every test runs with and without multisampling, since copies and reads differ between the two.
class DeviceTest : public testing::TestWithParam<Device::Quality> {
 protected:
  void SetUp() override {
    std::string error;
    mWindow =
        Window::Open({.width = kPixels.width, .height = kPixels.height, .offscreen = true}, error);
    ASSERT_TRUE(mWindow) << error;
    mDevice = std::make_unique<Device>(*mWindow, GetParam());
    mDevice->SetTarget(mScreen);
    mDevice->SetViewport({mScreen.Bounds()});
    mDevice->SetScissor(mScreen.Bounds());
    mDevice->SetProjection(ScreenProjection(kLogical));
    mDevice->SetFlat(Shading::VertexColor(), Blend::kReplace);
  }

  void TearDown() override { EXPECT_EQ(glGetError(), GLenum{GL_NO_ERROR}); }

  void Fill(const Rect& area, Color color, float z = 0) {
    auto quad = MakeQuad(area);
    for (Vertex& vertex : quad) {
      vertex.color = color;
      vertex.position[2] = z;
    }
    mDevice->DrawQuads(quad);
  }

  void Show(Texture& texture) {
    mDevice->SetShading(Textured());
    mDevice->SetTexture(0, texture);
    mDevice->DrawQuads(MakeQuad(mScreen.Bounds()));
  }

  /// The pixel in the middle of a logical unit.
  Color At(int x, int y) {
    constexpr int kScale = kPixels.width / kLogical.width;
    return mDevice->ReadPixels(mScreen).pixels.at((y * kScale + kScale / 2) * kPixels.width +
                                                  x * kScale + kScale / 2);
  }

  std::unique_ptr<Window> mWindow;
  std::unique_ptr<Device> mDevice;
  Surface mScreen{kLogical, Surface::Resolution::kPicture};
};

INSTANTIATE_TEST_SUITE_P(Qualities, DeviceTest,
                         testing::Values(Device::Quality::kFullUnlessSoftware,
                                         Device::Quality::kFull));

TEST_P(DeviceTest, SmoothsEdgesWhileThatIsWanted) {
  constexpr float kHalfPixel = 0.5f * kLogical.width / kPixels.width;
  const bool always = GetParam() == Device::Quality::kFull || !IsSoftwareRenderer();
  for (const bool smooth : {true, false, true}) {
    mDevice->SmoothEdges(smooth);
    mDevice->SetTarget(mScreen);
    mDevice->Clear({});
    Fill({0, 0, 4 + kHalfPixel, 9}, {255, 255, 255, 255});
    const Image image = mDevice->ReadPixels(mScreen);
    const int edge = image.pixels.at(4 * kPixels.width / kLogical.width).red;
    EXPECT_EQ(edge > 0 && edge < 255, smooth || always) << edge;
  }
}

TEST_P(DeviceTest, PresentsTheLogicalTopLeftAtTheWindowsTopLeft) {
  Fill({0, 0, 16, 9}, kRed);
  EXPECT_EQ(mDevice->ReadPixels(mScreen).size, kPixels);
  mDevice->Present(mScreen);

  const auto windowPixel = [](int x, int yFromBottom) {
    Color color;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glReadPixels(x, yFromBottom, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, &color);
    return color;
  };
  EXPECT_THAT(windowPixel(0, kPixels.height - 1), IsNear(kRed));
  EXPECT_THAT(windowPixel(0, 0), IsNear(kBlack));
}

TEST_P(DeviceTest, CullsClockwiseTriangles) {
  mDevice->SetCull(true);
  Fill({0, 0, 8, 8}, kRed);
  Fill({24, 0, -8, 8}, kRed);
  EXPECT_THAT(At(4, 4), IsNear(kRed));
  EXPECT_THAT(At(20, 4), IsNear(kBlack));
}

TEST_P(DeviceTest, KeepsTheNearerPixelAndReportsItsDepth) {
  mDevice->SetDepthMode(DepthMode::kTestAndWrite);
  Fill({0, 0, 8, 8}, kRed, 25);
  Fill({0, 0, 16, 8}, kGreen, 50);
  EXPECT_THAT(At(4, 4), IsNear(kRed));
  EXPECT_NEAR(mDevice->PeekDepth(4, 4), Device::kFarDepth / 4.0, 16);
  EXPECT_NEAR(mDevice->PeekDepth(12, 4), Device::kFarDepth / 2.0, 16);
  EXPECT_EQ(mDevice->PeekDepth(12, 12), Device::kFarDepth);
}

TEST_P(DeviceTest, CopiesAnAreaUprightWhateverTheScissor) {
  Fill({16, 0, 16, 4}, kRed);
  Fill({16, 4, 16, 4}, kGreen);
  Texture copy;
  mDevice->SetScissor({0, 0, 1, 1});
  mDevice->Copy({16, 0, 16, 8}, copy);
  mDevice->SetScissor(mScreen.Bounds());
  Show(copy);
  EXPECT_THAT(At(1, 1), IsNear(kRed));
  EXPECT_THAT(At(1, 16), IsNear(kGreen));
}

TEST_P(DeviceTest, AReducedCopyAveragesEveryPixel) {
  Fill({0, 0, 0.25f, 18}, kWhite);
  Texture copy;
  mDevice->CopyReduced({0, 0, 1, 1}, {1, 1}, copy);
  Show(copy);
  EXPECT_THAT(At(16, 9), IsNear(Color{64, 64, 64}));
}

TEST_P(DeviceTest, ConvertsVideoPlanesToColour) {
  const auto plane = [](Texture& texture, uint8_t value) {
    // The second byte of each row lies beyond the picture.
    const std::array<uint8_t, 4> rows{value, 0, value, 0};
    texture.SetPlane({1, 2}, rows, 2);
  };
  VideoFrame frame;
  plane(frame.luma, 116);
  mDevice->DrawVideo(frame, {0, 0, 16, 18});
  plane(frame.chromaBlue, 108);
  plane(frame.chromaRed, 178);
  mDevice->DrawVideo(frame, {16, 0, 16, 18});
  EXPECT_THAT(At(8, 9), IsNear(Color{100, 100, 100}));
  EXPECT_THAT(At(24, 9), IsNear(Color{181, 66, 60}));
}

TEST_P(DeviceTest, SkipsGeometryWhoseIndicesPassItsVertices) {
  Geometry geometry;
  std::ranges::copy(MakeQuad(mScreen.Bounds()), geometry.EditVertices(4).begin());
  geometry.SetIndices(std::array<uint16_t, 6>{0, 1, 2, 0, 2, 4});
  mDevice->Draw(geometry);
  EXPECT_THAT(At(2, 16), IsNear(kBlack));
  geometry.SetIndices(std::array<uint16_t, 3>{0, 1, 2});
  mDevice->Draw(geometry);
  EXPECT_THAT(At(2, 16), IsNear(kWhite));
}

TEST_P(DeviceTest, MixesWhatIsTooSmallToSee) {
  constexpr Size kStriped{8 * kPixels.width, 8 * kPixels.height};
  std::vector<Color> stripes(kStriped.Area(), kBlack);
  for (size_t i = 0; i < stripes.size(); i += 4) stripes[i] = kWhite;
  Texture texture;
  texture.SetPixels(kStriped, std::move(stripes), Texture::Mipmaps::kGenerate);
  Show(texture);
  for (const int x : {3, 16, 30}) EXPECT_THAT(At(x, 9), IsNear(Color{64, 64, 64, 255}));
}

TEST_P(DeviceTest, DrawsOnAnotherThreadWhatWasPreparedWithoutTheContext) {
  mWindow->ReleaseContext();
  Texture texture;
  texture.SetPixels({1, 1}, {kGreen}, Texture::Mipmaps::kGenerate);
  std::thread([&] {
    ASSERT_TRUE(mWindow->AcquireContext());
    Show(texture);
    mWindow->ReleaseContext();
  }).join();
  texture = Texture();
  ASSERT_TRUE(mWindow->AcquireContext());
  EXPECT_THAT(At(16, 9), IsNear(kGreen));
}

}  // namespace
}  // namespace platform::gpu
