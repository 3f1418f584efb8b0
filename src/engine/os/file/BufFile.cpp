#include "engine/os/file/BufFile.h"

#include <algorithm>

int BufFile::Read(void* data, int bytes) {
  const int count = std::min(bytes, Size() - mPosition);
  if (count <= 0) return 0;
  std::copy_n(mBlock.begin() + mPosition, count, static_cast<uint8_t*>(data));
  mPosition += count;
  return count;
}

int BufFile::Seek(int offset, SeekMode) {
  mPosition = SeekTarget(offset, kSeekBegin);
  return mPosition;
}
