#include "engine/os/save/MCContainer.h"

#include <algorithm>

#include "platform/machine/NativeFile.h"
#include "platform/machine/Storage.h"

String MCContainer::PathOf(std::string_view name) const { return mFolder + '/' + String(name); }

int64_t MCContainer::FreeBlocks() const {
  platform::MakeFolders(mFolder);
  const std::optional<int64_t> bytes = platform::FreeBytes(mFolder);
  return bytes ? *bytes / kBlockBytes : -1;
}

MCResult MCContainer::ValidateFile(std::string_view name, int size) const {
  const std::optional<platform::FileStatus> status = platform::StatusOf(PathOf(name));
  if (!status) return kMCFileNotFound;
  if (status->isFolder) return kMCGeneralError;
  return status->size == size ? kMCSuccess : kMCCorrupt;
}

MCResult MCContainer::CheckContainerSpace(int blocks) const {
  const int64_t free = FreeBlocks();
  if (free < 0) return kMCGeneralError;
  return free < blocks ? kMCNotEnoughSpace : kMCSuccess;
}

int MCContainer::GetContainerBlocks() const {
  const int64_t free = FreeBlocks();
  return free < 0 ? -1 : static_cast<int>(std::min<int64_t>(free / 8, INT32_MAX));
}

MCResult MCContainer::ReadFile(std::string_view name, std::vector<uint8_t>& bytes) const {
  const String path = PathOf(name);
  platform::NativeFile file(path, platform::NativeFile::kRead);
  if (!file.IsOpen()) return platform::StatusOf(path) ? kMCGeneralError : kMCFileNotFound;
  bytes.resize(file.Size());
  const bool whole = file.Read(bytes.data(), std::ssize(bytes)) == std::ssize(bytes);
  return whole ? kMCSuccess : kMCGeneralError;
}

MCResult MCContainer::WriteFile(std::string_view name, std::span<const uint8_t> bytes) const {
  if (platform::WriteWholeFile(PathOf(name), bytes)) return kMCSuccess;
  const int blocks = static_cast<int>(bytes.size() / kBlockBytes) + 1;
  return CheckContainerSpace(blocks) == kMCNotEnoughSpace ? kMCNotEnoughSpace : kMCGeneralError;
}
