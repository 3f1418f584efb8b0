#pragma once

#include <ogg/ogg.h>

#include <cstdint>
#include <numeric>
#include <string>

/// Gives each Ogg page the checksum of what it now holds, or no mutation would reach the decoder.
inline std::string Resealed(std::string_view file) {
  constexpr size_t kFixedHeaderBytes = 27;
  std::string sealed(file);
  auto* bytes = reinterpret_cast<uint8_t*>(sealed.data());
  for (size_t at = 0; (at = sealed.find("OggS", at)) != std::string::npos; ++at) {
    if (at + kFixedHeaderBytes > sealed.size()) break;
    const size_t body = at + kFixedHeaderBytes + bytes[at + kFixedHeaderBytes - 1];
    if (body > sealed.size()) break;
    const size_t bodyBytes = std::accumulate(bytes + at + kFixedHeaderBytes, bytes + body, 0);
    if (body + bodyBytes > sealed.size()) break;
    ogg_page page{bytes + at, static_cast<long>(body - at), bytes + body,
                  static_cast<long>(bodyBytes)};
    ogg_page_checksum_set(&page);
  }
  return sealed;
}
