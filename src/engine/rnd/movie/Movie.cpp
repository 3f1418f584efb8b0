#include "engine/rnd/movie/Movie.h"

#include "engine/os/file/BufFile.h"
#include "engine/os/file/FileMovieSource.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "platform/movie/MoviePlayback.h"

using platform::MoviePlayback;
using platform::MovieVideo;

namespace {

void RunVideosScript(Symbol name) {
  if (DataArray* script = FindSystemConfig("videos", name)) script->ExecuteScript(1, nullptr);
}

Vtn::Rect Centered(float width, float height, const Vector2& screen) {
  return {(screen.x - width) / 2, (screen.y - height) / 2, width, height};
}

void SetPlane(gpu::Texture& texture, const MovieVideo::Plane& plane) {
  texture.SetPlane({plane.width, plane.height}, plane.rows, plane.pitch);
}

}  // namespace

/// One movie, from its loading to its end.
class Movie::Impl {
 public:
  Impl(std::string_view file, bool soundOff, float volume, bool loop, const Framing& framing)
      : mPath(FileRoot(), file),
        mSoundOff(soundOff),
        mVolume(volume),
        mLoop(loop),
        mFraming(framing) {}

  void Preload() { mLoader = std::make_unique<FileLoader>(mPath, kLoadBack); }
  /// From the preloaded data if that will do, and otherwise from the disc.
  bool Open();
  bool Ready() const { return !mLoader || mLoader->IsLoaded(); }
  bool IsOpen() const { return mPlayback != nullptr; }
  bool IsPreloaded() const { return !mPreloaded.empty(); }
  bool Poll();

  Vector2 Size() const;
  const Framing& GetFraming() const { return mFraming; }
  void Draw(const Vtn::Rect& rect);

 private:
  bool OpenFile(std::unique_ptr<File> file);
  bool GiveUp(std::string_view why);
  void UploadFrame();

  FilePath mPath;
  bool mSoundOff = false;
  float mVolume = 0;
  bool mLoop = false;
  Framing mFraming;

  // Each reads from the one before.
  std::unique_ptr<FileLoader> mLoader;
  std::vector<uint8_t> mPreloaded;
  std::unique_ptr<File> mFile;
  std::optional<FileMovieSource> mSource;
  std::unique_ptr<MoviePlayback> mPlayback;
  gpu::VideoFrame mFrame;
};

bool Movie::Impl::Open() {
  const bool inMemory = IsPreloaded() && OpenFile(std::make_unique<BufFile>(mPreloaded));
  if (!inMemory && !OpenFile(NewFile(mPath))) {
    ThePlatformMgr->VerifyDisc();
    return GiveUp(mFile ? "is no movie that can be played" : "not found");
  }
  return Size().x <= kMaxWidth || GiveUp(MakeString("is wider than %i pixels", kMaxWidth));
}

bool Movie::Impl::OpenFile(std::unique_ptr<File> file) {
  mFile = std::move(file);
  if (!mFile) return false;
  mPlayback =
      MoviePlayback::Open(mSource.emplace(*mFile), mSoundOff ? nullptr : sMixer, mLoop, mVolume);
  return IsOpen();
}

bool Movie::Impl::GiveUp(std::string_view why) {
  Warn("%s %s", mPath.Str(), why);
  mPlayback.reset();
  return false;
}

bool Movie::Impl::Poll() {
  if (mLoader) {
    if (!mLoader->IsLoaded()) return true;
    mPreloaded = std::exchange(mLoader, nullptr)->GetBuffer();
    Open();
  }
  if (!IsOpen()) return false;

  const MoviePlayback::Progress progress = mPlayback->Poll();
  if (progress == MoviePlayback::Progress::kDamaged) {
    if (mFile->Fail()) ThePlatformMgr->SetDiscError(true);
    return GiveUp("is damaged");
  }
  if (progress == MoviePlayback::Progress::kNewFrame) UploadFrame();
  return !mPlayback->Ended();
}

void Movie::Impl::UploadFrame() {
  const MovieVideo::Picture picture = mPlayback->Video().GetPicture();
  SetPlane(mFrame.luma, picture.luma);
  if (mPlayback->Video().GetFormat().grey) return;
  SetPlane(mFrame.chromaBlue, picture.chromaBlue);
  SetPlane(mFrame.chromaRed, picture.chromaRed);
}

Vector2 Movie::Impl::Size() const {
  const MovieVideo::Format& format = mPlayback->Video().GetFormat();
  return {static_cast<float>(format.width), static_cast<float>(format.height)};
}

void Movie::Impl::Draw(const Vtn::Rect& rect) {
  if (!TheWiiRnd) return;
  const WiiOrthoProj screenPixels;
  TheWiiRnd->DrawVideo(mFrame, rect);
}

Vtn::Rect Movie::PictureRect(const Vector2& movie, const Vector2& screen, const Framing& framing) {
  constexpr Vector2 kBroadcastSize{720, 480};  // Its pixels are not square.
  constexpr float kRegularAspect = 0.75f;
  constexpr float kWideRatio = 1.77f;
  constexpr float kPillarBoxRatio = 1.1111112f;

  if (framing.widescreen) {
    return Centered(framing.anamorphic ? screen.x : kPillarBoxRatio * screen.y, screen.y, screen);
  }
  if (!framing.fillWidth) {
    return Centered(framing.anamorphic ? kWideRatio * screen.y : screen.x, screen.y, screen);
  }
  const float aspect = movie == kBroadcastSize ? kRegularAspect : movie.y / movie.x;
  const bool tooTall = aspect == kRegularAspect && screen.y / screen.x < kRegularAspect;
  const float width = tooTall ? 0.9f * screen.x : screen.x;
  return framing.anamorphic ? Centered(width, width / kWideRatio, screen)
                            : Centered(screen.x, width * aspect, screen);
}

Movie::Movie() = default;

Movie::~Movie() = default;

bool Movie::Begin(std::string_view file, bool soundOff, bool loop, bool preload, bool fillWidth) {
  End();
  if (!preload) RunVideosScript("stream_begin");
  const bool widescreen = TheRnd->GetAspect() == Rnd::kWidescreen;
  mImpl = std::make_unique<Impl>(file, soundOff, mVolume, loop,
                                 Framing{fillWidth, mAnamorphic, widescreen});
  if (preload) mImpl->Preload();
  return preload || mImpl->Open();
}

bool Movie::Ready() const { return !mImpl || mImpl->Ready(); }

bool Movie::IsOpen() const { return mImpl && mImpl->IsOpen(); }

bool Movie::Poll() { return mImpl && mImpl->Poll(); }

void Movie::Draw() {
  if (!IsOpen()) return;
  TheRnd->EndWorld();
  const Vector2 screen{static_cast<float>(TheRnd->Width()), static_cast<float>(TheRnd->Height())};
  mImpl->Draw(PictureRect(mImpl->Size(), screen, mImpl->GetFraming()));
}

void Movie::DrawNativeRes() {
  if (IsOpen()) mImpl->Draw({0, 0, mImpl->Size().x, mImpl->Size().y});
}

void Movie::End() {
  const std::unique_ptr<Impl> ending = std::move(mImpl);
  if (ending && ending->IsPreloaded()) RunVideosScript("stream_end");
}
