#include "engine/os/file/File.h"

#include <algorithm>
#include <atomic>
#include <limits>

#include "engine/os/file/FileCache.h"
#include "engine/os/file/Path.h"
#include "platform/machine/NativeFile.h"

namespace {

using platform::NativeFile;

constexpr int64_t kMaxFileSize = std::numeric_limits<int>::max();

constinit std::atomic<bool> sReadError = false;

class DiskFile : public File {
 public:
  DiskFile(std::string_view path, FileMode mode)
      : mFile(FileQualifiedFilename(path),
              mode == kFileRead ? NativeFile::kRead : NativeFile::kWrite),
        mSize(mFile.Size()) {}

  bool IsUsable() const { return mFile.IsOpen() && mSize <= kMaxFileSize; }

  int Read(void* data, int bytes) override {
    const int wanted = std::clamp(bytes, 0, std::max(0, Size() - mPosition));
    const int64_t count = mFile.Read(data, wanted);
    if (count != wanted) mFailed = true;
    if (count < 0) sReadError = true;
    return Advance(static_cast<int>(std::max<int64_t>(count, 0)));
  }

  int Write(const void* data, int bytes) override {
    if (bytes < 0 || bytes > kMaxFileSize - mPosition || !mFile.Write(data, bytes)) {
      mFailed = true;
      return 0;
    }
    mSize = std::max<int64_t>(mSize, mPosition + bytes);
    return Advance(bytes);
  }

  int Seek(int offset, SeekMode mode) override {
    mPosition = SeekTarget(offset, mode);
    if (!mFile.SeekTo(mPosition)) mFailed = true;
    return mPosition;
  }

  void Flush() override {
    if (!mFile.Flush()) mFailed = true;
  }

  int Tell() const override { return mPosition; }
  bool Fail() const override { return mFailed; }
  int Size() const override { return static_cast<int>(mSize); }

 private:
  int Advance(int bytes) {
    mPosition += bytes;
    return bytes;
  }

  NativeFile mFile;
  int64_t mSize = 0;
  int mPosition = 0;
  bool mFailed = false;
};

}  // namespace

bool File::ReadAsync(void* data, int bytes) {
  mLastReadBytes = Read(data, bytes);
  return !Fail();
}

bool File::ReadDone(int& bytes) {
  bytes = mLastReadBytes;
  return true;
}

int File::SeekTarget(int offset, SeekMode mode) const {
  const int64_t origin = mode == kSeekBegin ? 0 : mode == kSeekCurrent ? Tell() : Size();
  return static_cast<int>(std::clamp<int64_t>(origin + offset, 0, kMaxFileSize));
}

std::unique_ptr<File> NewFile(std::string_view path, FileMode mode) {
  if (path.empty()) return nullptr;
  if (mode == kFileRead) {
    if (auto cached = FileCache::Open(path)) return cached;
  }
  auto file = std::make_unique<DiskFile>(path, mode);
  return file->IsUsable() ? std::move(file) : nullptr;
}

std::optional<std::vector<uint8_t>> FileReadAll(std::string_view path) {
  const std::unique_ptr<File> file = NewFile(path);
  if (!file) return std::nullopt;
  std::vector<uint8_t> bytes(file->Size());
  if (file->Read(bytes.data(), file->Size()) != file->Size()) return std::nullopt;
  return bytes;
}

std::optional<platform::FileStatus> FileGetStat(std::string_view path) {
  if (path.empty()) return std::nullopt;
  return platform::StatusOf(FileQualifiedFilename(path));
}

bool FileTakeReadError() { return sReadError.exchange(false); }
