#include "support/TempFolder.h"

#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>

namespace fs = std::filesystem;

TempFolder::TempFolder() {
  std::random_device random;
  do {
    mPath = fs::temp_directory_path() / ("duvi-test-" + std::to_string(random()));
  } while (!fs::create_directory(mPath));
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  fs::remove_all(mPath, ignored);
}

void TempFolder::Write(std::string_view relative, std::string_view contents) const {
  const fs::path path = PathOf(relative);
  fs::create_directories(path.parent_path());
  std::ofstream(path, std::ios::binary) << contents;
}

std::string TempFolder::Read(std::string_view relative) const {
  std::ostringstream contents;
  contents << std::ifstream(PathOf(relative), std::ios::binary).rdbuf();
  return contents.str();
}
