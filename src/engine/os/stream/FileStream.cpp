#include "engine/os/stream/FileStream.h"

#include "engine/os/file/File.h"

FileStream::FileStream(std::string_view path, FileType type, bool littleEndian)
    : BinStream(littleEndian),
      mName(path),
      mOwnedFile(NewFile(path, type == kRead ? kFileRead : kFileWrite)),
      mFile(mOwnedFile.get()) {
  if (!mFile) SetFailed("the file cannot be opened");
}

FileStream::FileStream(File* file, bool littleEndian) : BinStream(littleEndian), mFile(file) {
  if (!mFile) SetFailed("there is no file");
}

FileStream::~FileStream() = default;

int FileStream::Tell() const { return mFile ? mFile->Tell() : 0; }

int FileStream::Size() const { return mFile ? mFile->Size() : 0; }

void FileStream::Flush() {
  if (!mFile) return;
  mFile->Flush();
  if (mFile->Fail()) SetFailed("the file cannot be written");
}

bool FileStream::ReadImpl(void* data, int bytes) { return mFile->Read(data, bytes) == bytes; }

bool FileStream::WriteImpl(const void* data, int bytes) {
  return mFile->Write(data, bytes) == bytes;
}

bool FileStream::SeekImpl(int position) {
  return mFile->Seek(position) == position && !mFile->Fail();
}
