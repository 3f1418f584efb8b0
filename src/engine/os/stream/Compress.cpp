#include "engine/os/stream/Compress.h"

#define ZLIB_CONST
#include <zlib.h>

namespace {

constexpr int kRawWindowBits = -MAX_WBITS;
constexpr int kMemoryLevel = 9;
constexpr size_t kGrowthBytes = 64 * 1024;

/// Runs a coder to its end. The output grows as it comes, so a false size claim costs nothing.
std::optional<std::vector<uint8_t>> RunToEnd(z_stream& stream, int (*step)(z_stream*, int),
                                             std::span<const uint8_t> input, size_t maxSize) {
  stream.next_in = input.data();
  stream.avail_in = static_cast<uInt>(input.size());
  std::vector<uint8_t> output;
  int result = Z_OK;
  do {
    output.resize(stream.total_out + kGrowthBytes);
    stream.next_out = output.data() + stream.total_out;
    stream.avail_out = kGrowthBytes;
    result = step(&stream, Z_FINISH);
    if (stream.total_out > maxSize) return std::nullopt;
  } while ((result == Z_OK || result == Z_BUF_ERROR) && stream.avail_out == 0);

  if (result != Z_STREAM_END) return std::nullopt;
  output.resize(stream.total_out);
  return output;
}

}  // namespace

std::optional<std::vector<uint8_t>> CompressMem(std::span<const uint8_t> input) {
  z_stream stream{};
  if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kRawWindowBits, kMemoryLevel,
                   Z_DEFAULT_STRATEGY) != Z_OK) {
    return std::nullopt;
  }
  auto output = RunToEnd(stream, deflate, input, SIZE_MAX);
  deflateEnd(&stream);
  return output;
}

std::optional<std::vector<uint8_t>> DecompressMem(std::span<const uint8_t> input, size_t maxSize) {
  z_stream stream{};
  if (inflateInit2(&stream, kRawWindowBits) != Z_OK) return std::nullopt;
  auto output = RunToEnd(stream, inflate, input, maxSize);
  inflateEnd(&stream);
  return output;
}
