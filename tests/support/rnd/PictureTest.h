#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/window/Window.h"
#include "support/picture/Picture.h"
#include "support/rnd/RndTest.h"

/// The renderer's back end, drawing through OpenGL into memory on a black background.
///
/// The default camera looks along y at the plane y = 0, and sees it from x = -16 on the left to 16
/// and from z = 9 at the top to -9. The last picture of each test is saved in the folder "shots".
class PictureTest : public RndTest {
 protected:
  static constexpr platform::gpu::Size kSmall{320, 180};

  explicit PictureTest(const RndConfig& config = {}, platform::gpu::Size size = kSmall);
  ~PictureTest() override;

  /// One frame of the loaded scene, drawn as menus are: after the world.
  const Picture& Draw();
  const Picture& Draw(const std::function<void()>& draw);
  /// The same as the world, with post-processing. Runs as many frames as that takes.
  const Picture& DrawWorld();
  const Picture& DrawWorld(const std::function<void()>& draw);
  /// A software renderer shows a finished world one frame later.
  static void ShowWorld();

  /// The last picture's colour where the default camera sees (x, 0, z).
  Picture::Color At(float x, float z) const;

  /// Puts an image on the disc where a texture with the file `path` finds it. `data` is all that
  /// follows the header: palette, pixels and, with `alphaBitmap`, the alpha bitmap's blocks.
  void WriteImage(std::string_view path, platform::gpu::Size size, int bpp, uint32_t order,
                  std::span<const uint8_t> data, bool alphaBitmap = false);
  /// The same for plain pixels, in rows from the top.
  void WriteImage(std::string_view path, platform::gpu::Size size,
                  const std::function<Picture::Color(int x, int y)>& pixel);

 private:
  const Picture& ReadScreen();

  std::unique_ptr<platform::Window> mWindow;
  Picture mPicture{{}};
};
