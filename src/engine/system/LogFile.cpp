#include "engine/system/LogFile.h"

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/Debug.h"

LogFile::LogFile(std::string_view pattern) : mPattern(pattern) {}

LogFile::~LogFile() = default;

void LogFile::Print(std::string_view text) {
  if (!std::exchange(mOpened, true)) OpenNextFile();
  if (!mFile) return;
  mFile->Write(text.data(), static_cast<int>(text.size()));
  mFile->Flush();
}

void LogFile::Reset() {
  mFile.reset();
  mOpened = false;
}

void LogFile::OpenNextFile() {
  constexpr int kMaxNumber = 99999;
  for (; mNumber <= kMaxNumber; ++mNumber) {
    const String path = FileMakePath(platform::UserFolder(), MakeString(mPattern, mNumber));
    if (FileGetStat(path)) continue;
    platform::MakeFolders(FileGetPath(path));
    mFile = NewFile(path, kFileWrite);
    break;
  }
  if (!mFile) Warn("Cannot create the log %s", mPattern);
}
