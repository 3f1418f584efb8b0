#pragma once

#include <memory>

#include "engine/os/BinStream.h"

class File;

/// A stream over a file. It has failed from the start when the file cannot be opened. A writer
/// calls `Flush` before its check of `Fail`, since a full disk may show only then.
class FileStream : public BinStream {
 public:
  enum FileType : int { kRead, kWrite };

  FileStream(std::string_view path, FileType type, bool littleEndian = false);
  /// The file stays its owner's and must outlive the stream.
  explicit FileStream(File* file, bool littleEndian = false);
  ~FileStream() override;

  String Name() const override { return mName; }
  int Tell() const override;
  int Size() const override;
  void Flush() override;

 protected:
  bool ReadImpl(void* data, int bytes) override;
  bool WriteImpl(const void* data, int bytes) override;
  bool SeekImpl(int position) override;

 private:
  String mName = "<file>";
  std::unique_ptr<File> mOwnedFile;
  File* mFile = nullptr;
};
