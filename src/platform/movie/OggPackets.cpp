#include "platform/movie/OggPackets.h"

#include "platform/movie/MovieSource.h"

namespace platform {

std::vector<int> OggPackets::FindStreams(MovieSource& source, std::string_view signature) {
  std::vector<int> serials;
  OggPackets file(source, 0);
  // Each stream opens with a page of one packet, and these come before all other pages.
  for (ogg_page page; file.NextPage(page) && ogg_page_bos(&page);) {
    const std::string_view packet(reinterpret_cast<const char*>(page.body), page.body_len);
    if (packet.starts_with(signature)) serials.push_back(ogg_page_serialno(&page));
  }
  return serials;
}

OggPackets::OggPackets(MovieSource& source, int serial) : mSource(source) {
  ogg_sync_init(&mPages);
  ogg_stream_init(&mStream, serial);
}

OggPackets::~OggPackets() {
  ogg_stream_clear(&mStream);
  ogg_sync_clear(&mPages);
}

bool OggPackets::Next(ogg_packet& packet) {
  while (!mEnded) {
    const int result = ogg_stream_packetout(&mStream, &packet);
    if (result < 0) return false;
    if (result > 0) {
      mEnded = packet.e_o_s;
      return true;
    }
    ogg_page page;
    if (!NextPage(page)) return false;
    if (ogg_page_serialno(&page) == mStream.serialno) ogg_stream_pagein(&mStream, &page);
  }
  return false;
}

bool OggPackets::NextPage(ogg_page& page) {
  constexpr size_t kReadBytes = 32 * 1024;
  int result = 0;
  while ((result = ogg_sync_pageout(&mPages, &page)) == 0) {
    auto* buffer = reinterpret_cast<uint8_t*>(ogg_sync_buffer(&mPages, kReadBytes));
    const int count = buffer ? mSource.ReadAt(mOffset, {buffer, kReadBytes}) : 0;
    if (count <= 0) return false;
    ogg_sync_wrote(&mPages, count);
    mOffset += count;
  }
  return result > 0;
}

}  // namespace platform
