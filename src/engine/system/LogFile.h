#pragma once

#include <memory>
#include <string>

#include "engine/system/TextStream.h"

class File;

/// A series of numbered text files, none of which is ever overwritten. Nothing is created until
/// something is printed.
class LogFile : public TextStream {
 public:
  /// `pattern` is a path in the user folder, with a conversion for the number: "netlog-%05d.txt".
  explicit LogFile(std::string_view pattern);
  ~LogFile() override;

  /// Writes and flushes, whether or not the log is active.
  void Print(std::string_view text) override;
  /// What is printed next goes to a new file.
  void Reset();

  /// A switch for the log's writers to test before they print.
  bool IsActive() const { return mActive; }
  void SetActive(bool active) { mActive = active; }

 private:
  void OpenNextFile();

  std::string mPattern;
  int mNumber = 0;
  std::unique_ptr<File> mFile;
  bool mOpened = false;  ///< Whether or not that succeeded.
  bool mActive = false;
};
