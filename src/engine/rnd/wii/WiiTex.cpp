#include "engine/rnd/wii/WiiTex.h"

#include <cstring>

#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

using Mipmaps = gpu::Texture::Mipmaps;

WiiTex::~WiiTex() { WiiTex::PresyncBitmap(); }

void WiiTex::PresyncBitmap() {
  if (IsCurrentTarget()) TheWiiRnd->MakeDrawTarget();
  WiiMat::Forget();
  mTexture = {};
  mShowsDrawing = false;
  mDrawing.reset();
  mMovieFrames = {};
}

void WiiTex::SyncBitmap() {
  if (GetType() != kMovie) return Upload(Bitmap(), Mipmaps::kGenerate);
  if (CheckSize(Width(), Height(), Bpp(), 0, kMovie, false)) return;
  for (RndBitmap& frame : mMovieFrames)
    frame.Create(Width(), Height(), 0, 4, RndBitmap::kTiledDxt1);
  Upload(mMovieFrames.back(), Mipmaps::kNone);
}

void WiiTex::Upload(const RndBitmap& bitmap, Mipmaps mipmaps) {
  if (bitmap.Empty()) return;
  const gpu::Size size{bitmap.Width(), bitmap.Height()};
  std::vector<gpu::Color> pixels(size.Area());
  bitmap.DecodeRgba(
      {reinterpret_cast<uint8_t*>(pixels.data()), pixels.size() * sizeof(gpu::Color)});
  if (bitmap.Order() & RndBitmap::kIntensity) {
    for (gpu::Color& pixel : pixels) pixel.alpha = pixel.red;
  }
  mTexture.SetPixels(size, std::move(pixels), mipmaps);
  mShowsDrawing = false;
  WiiMat::Forget();
}

void WiiTex::LockBitmap(RndBitmap& bitmap, int flags) {
  if (Shown().IsEmpty() || !(flags & (kLockRead | kLockWrite))) {
    return RndTex::LockBitmap(bitmap, flags);
  }
  RndBitmap& stored = GetType() == kMovie ? mMovieFrames.back() : Bitmap();
  if (stored.Empty()) return ReadBack(bitmap);
  bitmap.CreateView(stored);
  mLockFlags = flags;
}

void WiiTex::UnlockBitmap() {
  if (!(std::exchange(mLockFlags, 0) & kLockWrite)) return;
  if (GetType() == kMovie) return Upload(mMovieFrames.back(), Mipmaps::kNone);
  Upload(Bitmap(), Mipmaps::kGenerate);
}

void WiiTex::ReadBack(RndBitmap& bitmap) {
  const gpu::Image image = TheWiiRnd->Device().ReadPixels(Shown());
  bitmap.Create(image.size.width, image.size.height, 0, 32, RndBitmap::kRedFirst);
  std::memcpy(bitmap.Pixels(), image.pixels.data(), bitmap.PixelBytes());
}

void WiiTex::Select(int map, gpu::Wrap wrap, gpu::Filter filter) {
  if (IsScreenCopy()) CopyFullScreen();
  const bool canRepeat = PowerOf2() && !IsScreenCopy();
  TheWiiRnd->Device().SetTexture(map, Shown(), canRepeat ? wrap : gpu::Wrap::kClamp, filter);
}

gpu::Swizzle WiiTex::Swizzle() const {
  if (IsRenderTarget() && Bpp() == 8) return gpu::Swizzle::kLuma;
  return IsAlphaOnly() && !HasAlphaBitmap() ? gpu::Swizzle::kGreen : gpu::Swizzle::kNone;
}

void WiiTex::MakeCurrent() {
  if (!mDrawing) {
    mDrawing.emplace(gpu::Size{std::clamp(Width(), 1, gpu::Surface::kMaxScaledSide),
                               std::clamp(Height(), 1, gpu::Surface::kMaxScaledSide)},
                     gpu::Surface::Resolution::kScaled);
  }
  TheWiiRnd->SetSurface(mDrawing->Drawn());
  TheWiiRnd->Device().Clear(TheWiiRnd->DeviceClearColor());
}

void WiiTex::PrepareTarget() {
  if (!IsRenderTarget() || mDrawing) return;
  // Each turn takes one surface of the pair.
  for (int turn = 0; turn < 2; ++turn) {
    MakeDrawTarget();
    TheWiiRnd->MakeDrawTarget();
  }
}

void WiiTex::CopyContent(bool clear) {
  WiiMat::Forget();
  // It is cleared when it is next drawn into.
  mShowsDrawing = clear && IsCurrentTarget();
  if (mShowsDrawing) return mDrawing->Flip();

  gpu::Device& device = TheWiiRnd->Device();
  const gpu::Size frame = TheWiiRnd->FrameSize();
  const gpu::Rect area{0, 0, static_cast<float>(std::min(Width(), frame.width)),
                       static_cast<float>(std::min(Height(), frame.height))};
  device.Copy(area, mTexture);
  if (clear) device.Clear(TheWiiRnd->DeviceClearColor(), gpu::Device::kAllPlanes, area);
}

void WiiTex::CopyFullScreen() {
  gpu::Device& device = TheWiiRnd->Device();
  const gpu::Size pixels = device.Target()->PixelSize();
  device.CopyReduced(device.Target()->Bounds(), {pixels.width / 2, pixels.height / 2}, mTexture);
}

std::span<uint8_t> WiiTex::GetMovieLoadingFramePtr() {
  RndBitmap& frame = mMovieFrames.front();
  return {frame.Pixels(), static_cast<size_t>(frame.PixelBytes())};
}

void WiiTex::MovieSwapFrames() {
  std::swap(mMovieFrames.front(), mMovieFrames.back());
  Upload(mMovieFrames.back(), Mipmaps::kNone);
}
