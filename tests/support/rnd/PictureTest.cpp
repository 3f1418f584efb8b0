#include "support/rnd/PictureTest.h"

#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

constexpr Vector2 kViewSize{32, 18};

void AppendLittleEndian(String& bytes, uint32_t value, int size) {
  for (int i = 0; i < size; ++i) bytes += static_cast<char>(value >> 8 * i);
}

}  // namespace

PictureTest::PictureTest(const RndConfig& config, gpu::Size size) : RndTest(config, NoRenderer{}) {
  String error;
  mWindow = platform::Window::Open({.width = size.width, .height = size.height, .offscreen = true},
                                   error);
  if (!mWindow) Fatal("Cannot draw offscreen: %s", error);

  WriteImage("world/gradient64x64_keep.bmp", {256, 1},
             [](int x, int) { return gpu::Color{.green = static_cast<uint8_t>(255 - x)}; });
  StartRenderer(std::make_unique<WiiRnd>(*mWindow));
  RndCam& cam = *TheRnd->DefaultCam();
  cam.SetLocalPos({0, -kViewSize.y / 2 / std::tan(cam.YFov() / 2), 0});
}

PictureTest::~PictureTest() {
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  if (mPicture.Size().Area() > 0) {
    mPicture.Save(MakeString("%s/%s", test.test_suite_name(), test.name()));
  }
  StopRenderer();
}

const Picture& PictureTest::Draw() {
  return Draw([this] { Scene().DrawShowing(); });
}

const Picture& PictureTest::Draw(const std::function<void()>& draw) {
  TheRnd->BeginDrawing();
  TheRnd->EndWorld();
  draw();
  TheRnd->EndDrawing();
  return ReadScreen();
}

const Picture& PictureTest::DrawWorld() {
  return DrawWorld([this] { Scene().DrawShowing(); });
}

const Picture& PictureTest::DrawWorld(const std::function<void()>& draw) {
  for (bool drawn = false; !drawn || !(TheRnd->ProcCommands() & kProcPost);) {
    TheRnd->BeginDrawing();
    if (TheRnd->ProcCommands() == kProcFirstSlice) {
      draw();
      drawn = true;
    }
    TheRnd->EndDrawing();
  }
  ShowWorld();
  return ReadScreen();
}

void PictureTest::ShowWorld() {
  TheRnd->BeginDrawing();
  TheRnd->EndDrawing();
}

const Picture& PictureTest::ReadScreen() { return mPicture = Picture(TheWiiRnd->ReadScreen()); }

Picture::Color PictureTest::At(float x, float z) const {
  return mPicture.At(0.5f + x / kViewSize.x, 0.5f - z / kViewSize.y);
}

void PictureTest::WriteImage(std::string_view path, gpu::Size size, int bpp, uint32_t order,
                             std::span<const uint8_t> data, bool alphaBitmap) {
  constexpr char kVersion = 2;
  constexpr size_t kHeaderBytes = 32;
  String image{kVersion, static_cast<char>(bpp)};
  AppendLittleEndian(image, order, 4);
  image += '\0';  // mip levels
  for (const int value : {size.width, size.height, size.width * bpp / 8}) {
    AppendLittleEndian(image, value, 2);
  }
  image += static_cast<char>(alphaBitmap ? 4 : 0);
  image.resize(kHeaderBytes);
  image.append(data.begin(), data.end());

  const size_t name = path.rfind('/') + 1;
  mDisc.Write(MakeString("%sgen/%s_wii", path.substr(0, name), path.substr(name)), image);
}

void PictureTest::WriteImage(std::string_view path, gpu::Size size,
                             const std::function<Picture::Color(int, int)>& pixel) {
  std::vector<uint8_t> data;
  for (int i = 0; i < size.Area(); ++i) {
    const auto [red, green, blue, alpha] = pixel(i % size.width, i / size.width);
    data.insert(data.end(), {red, green, blue, alpha});
  }
  WriteImage(path, size, 32, RndBitmap::kRedFirst, data);
}
