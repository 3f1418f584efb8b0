#pragma once

#include <ogg/ogg.h>

#include <string_view>
#include <vector>

namespace platform {

class MovieSource;

/// The packets of one of the streams that are interleaved in an Ogg file. A decoder owns it.
class OggPackets {
 public:
  /// The serial numbers of the streams whose first packet starts with `signature`, in file order.
  static std::vector<int> FindStreams(MovieSource& source, std::string_view signature);

  OggPackets(MovieSource& source, int serial);
  OggPackets(const OggPackets&) = delete;
  OggPackets& operator=(const OggPackets&) = delete;
  ~OggPackets();

  /// The packet lasts until the next call. False after the last one, and when the file is damaged
  /// or cut short, in which case the stream has not Ended.
  bool Next(ogg_packet& packet);
  /// Whether the last packet has been given.
  bool Ended() const { return mEnded; }

 private:
  bool NextPage(ogg_page& page);

  MovieSource& mSource;
  int mOffset = 0;
  bool mEnded = false;
  ogg_sync_state mPages{};
  ogg_stream_state mStream{};
};

}  // namespace platform
