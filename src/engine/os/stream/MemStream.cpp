#include "engine/os/stream/MemStream.h"

#include <algorithm>
#include <limits>
#include <utility>

std::vector<uint8_t> MemStream::TakeBytes() {
  mPosition = 0;
  return std::exchange(mBytes, {});
}

void MemStream::Resize(int bytes) {
  mBytes.resize(std::max(bytes, 0));
  mPosition = std::min(mPosition, Size());
}

void MemStream::Compact() {
  mBytes.erase(mBytes.begin(), mBytes.begin() + mPosition);
  mPosition = 0;
}

bool MemStream::ReadImpl(void* data, int bytes) {
  if (bytes > Size() - mPosition) return false;
  std::copy_n(mBytes.begin() + mPosition, bytes, static_cast<uint8_t*>(data));
  mPosition += bytes;
  return true;
}

bool MemStream::WriteImpl(const void* data, int bytes) {
  if (bytes > std::numeric_limits<int>::max() - mPosition) return false;
  if (mPosition + bytes > Size()) mBytes.resize(mPosition + bytes);
  std::copy_n(static_cast<const uint8_t*>(data), bytes, mBytes.begin() + mPosition);
  mPosition += bytes;
  return true;
}

bool MemStream::SeekImpl(int position) {
  mPosition = position;
  return true;
}
