#pragma once

#include <string>
#include <string_view>

/// A fresh, empty folder that is removed, with all in it, when this goes.
class TempFolder {
 public:
  TempFolder();
  TempFolder(const TempFolder&) = delete;
  ~TempFolder();

  const std::string& Path() const { return mPath; }
  std::string PathOf(std::string_view relative) const {
    return mPath + '/' + std::string(relative);
  }
  /// Makes the folders on the way.
  void Write(std::string_view relative, std::string_view contents) const;
  /// Empty for a missing file.
  std::string Read(std::string_view relative) const;

 private:
  std::string mPath;
};
