#include "engine/os/load/FileLoader.h"

#include <algorithm>
#include <utility>

#include "engine/os/file/File.h"

FileLoader::FileLoader(const FilePath& path, std::string_view fileName, LoaderPos pos)
    : Loader(path, pos), mFileName(fileName) {}

FileLoader::~FileLoader() = default;

std::vector<uint8_t> FileLoader::GetBuffer() {
  return mState == kDone ? std::exchange(mBuffer, {}) : std::vector<uint8_t>();
}

void FileLoader::PollLoading() {
  if (mState == kWaiting) mState = Open();
  if (mState == kReading) mState = ReadSlice();
  if (IsLoaded()) mFile.reset();
}

FileLoader::State FileLoader::Open() {
  mFile = NewFile(mFileName);
  if (!mFile) return kFailed;
  mBuffer.reserve(mFile->Size());
  return kReading;
}

FileLoader::State FileLoader::ReadSlice() {
  constexpr int kSliceBytes = 256 * 1024;
  const int done = mFile->Tell();
  const int slice = std::min(kSliceBytes, mFile->Size() - done);
  mBuffer.resize(done + slice);
  if (mFile->Read(mBuffer.data() + done, slice) != slice) return kFailed;
  return mFile->Eof() ? kDone : kReading;
}
