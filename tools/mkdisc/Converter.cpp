#include "mkdisc/Converter.h"

#include "engine/os/file/Path.h"
#include "mkdisc/ScriptLock.h"
#include "mkdisc/scene/Expand.h"
#include "mkdisc/scene/SceneWriter.h"
#include "platform/machine/Storage.h"

namespace mkdisc {

Job::Job(String source, String dataFolder, String discFolder)
    : mSource(std::move(source)),
      mDataFolder(std::move(dataFolder)),
      mDiscFolder(std::move(discFolder)) {
  Input(mSource);
}

String Job::Beside(std::string_view path) const { return FileMakePath(FileGetPath(mSource), path); }

String Job::WithExtension(std::string_view extension) const {
  return Beside(FileGetBase(mSource) + String(extension));
}

String Job::Input(std::string_view path) {
  return mInputs.emplace_back(FileMakePath(mDataFolder, path));
}

bool Job::IsPartOfSong() {
  const String folder = FileGetPath(mSource);
  for (const String& name : platform::ListFolder(Input(folder))) {
    if (!name.ends_with(".song") && !name.ends_with(".score")) continue;
    const String song = Read(FileMakePath(folder, name)).value_or("");
    if (song.find(FileGetName(mSource)) != String::npos) return true;
  }
  return false;
}

std::optional<String> Job::Read(std::string_view path) {
  std::optional<String> bytes = platform::ReadWholeFile(Input(path));
  if (!bytes) Fail(MakeString("cannot read %s", path));
  return bytes;
}

DataArrayPtr Job::ReadData(std::string_view path) {
  const String text = Read(path).value_or("");
  const auto lock = LockScripts();
  return Expand(ReadSourceText(text, Input(path), mInputs));
}

void Job::Write(std::string_view path, std::string_view bytes) {
  if (Failed()) return;
  if (!FileIsSafePath(path)) return Fail(MakeString("cannot write %s", path));
  mWritten[String(path)] = bytes;
}

void Job::Write(std::string_view path, std::span<const uint8_t> bytes) {
  Write(path, std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
}

void Job::Finish() {
  // Two jobs that make one file by mistake must get far enough to be told so.
  static std::mutex sWriting;
  const std::lock_guard lock(sWriting);
  const auto draftOf = [this](std::string_view path) {
    return FileMakePath(mDiscFolder, path) + ".draft";
  };
  for (const auto& [path, bytes] : mWritten) {
    if (Failed()) break;
    if (!platform::WriteWholeFile(draftOf(path), bytes)) Fail(MakeString("cannot write %s", path));
  }
  for (const auto& [path, bytes] : mWritten) {
    const String draft = draftOf(path);
    if (Failed()) {
      platform::Remove(draft);
    } else if (platform::Rename(draft, FileMakePath(mDiscFolder, path))) {
      mOutputs.push_back(path);
    } else {
      Fail(MakeString("cannot write %s", path));
    }
  }
  mWritten.clear();
}

void Job::Fail(std::string_view why) {
  if (Failed()) return;
  // A script error names the source and the line itself.
  const String source = FileMakePath(mDataFolder, mSource);
  mError = why.starts_with(source) ? String(why) : MakeString("%s: %s", source, why);
}

void Job::Remark(std::string_view what) {
  mRemarks.push_back(MakeString("%s: %s", FileMakePath(mDataFolder, mSource), what));
}

bool Job::Failed() const { return !Error().empty(); }

}  // namespace mkdisc
