#pragma once

#include <cstdint>
#include <vector>

class BinStream;

/// The seek map of a .mogg file: for every so many samples, a page at or before them where decoding
/// can start.
class OggMap {
 public:
  struct Entry {
    int32_t byteOffset = 0;  ///< From the start of the Ogg data.
    int32_t sample = 0;      ///< The first that comes out when decoding starts there.
  };

  /// A map that cannot be right for this much Ogg data fails the stream.
  void Read(BinStream& in, int oggBytes);
  Entry GetSeekPos(int sample) const;

 private:
  int mGranularity = 1000;
  std::vector<Entry> mEntries{Entry{}};  ///< Never empty.
};
