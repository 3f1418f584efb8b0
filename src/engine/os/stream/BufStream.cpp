#include "engine/os/stream/BufStream.h"

#include <algorithm>

bool BufStream::ReadImpl(void* data, int bytes) {
  if (bytes > Size() - mPosition) return false;
  std::copy_n(mBlock.begin() + mPosition, bytes, static_cast<uint8_t*>(data));
  mPosition += bytes;
  return true;
}

bool BufStream::SeekImpl(int position) {
  mPosition = position;
  return true;
}
