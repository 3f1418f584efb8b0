#include "platform/movie/MovieVideo.h"

#include <theora/theoradec.h>

#include "platform/movie/OggPackets.h"

namespace platform {
namespace {

constexpr char kSignature[] = "\x80theora";
constexpr int kNumHeaders = 3;
// A header may claim anything, and the decoder would allocate it.
constexpr uint32_t kMaxSide = 4096;
constexpr uint64_t kMaxFramesPerSecond = 240;

bool IsPlayable(const th_info& info) {
  return info.pic_width > 0 && info.pic_height > 0 && info.frame_width <= kMaxSide &&
         info.frame_height <= kMaxSide &&
         info.fps_numerator <= kMaxFramesPerSecond * info.fps_denominator;
}

/// Frames are coded in whole blocks; this is the part of a plane that belongs to the picture.
MovieVideo::Plane Crop(const th_img_plane& plane, const th_info& info) {
  const int across = info.frame_width / plane.width;
  const int down = info.frame_height / plane.height;
  const int width = (info.pic_width + across - 1) / across;
  const int height = (info.pic_height + down - 1) / down;
  const uint8_t* first = plane.data + info.pic_y / down * plane.stride + info.pic_x / across;
  return {width, height, plane.stride, {first, first + (height - 1) * plane.stride + width}};
}

}  // namespace

struct MovieVideo::Theora {
  Theora(MovieSource& source, int serial) : packets(source, serial) {
    th_info_init(&info);
    th_comment_init(&comment);
  }

  ~Theora() {
    th_decode_free(decoder);
    th_setup_free(setup);
    th_comment_clear(&comment);
    th_info_clear(&info);
  }

  bool Start() {
    for (int i = 0; i < kNumHeaders; ++i) {
      ogg_packet packet;
      if (!packets.Next(packet)) return false;
      if (th_decode_headerin(&info, &comment, &setup, &packet) <= 0) return false;
    }
    if (IsPlayable(info) && !packets.Ended()) decoder = th_decode_alloc(&info, setup);
    return decoder != nullptr;
  }

  OggPackets packets;
  th_info info{};
  th_comment comment{};
  th_setup_info* setup = nullptr;
  th_dec_ctx* decoder = nullptr;
};

std::unique_ptr<MovieVideo> MovieVideo::Open(MovieSource& source) {
  const std::vector<int> streams = OggPackets::FindStreams(source, kSignature);
  if (streams.empty()) return nullptr;
  auto theora = std::make_unique<Theora>(source, streams.front());
  if (!theora->Start()) return nullptr;
  return std::unique_ptr<MovieVideo>(new MovieVideo(std::move(theora)));
}

MovieVideo::MovieVideo(std::unique_ptr<Theora> theora) : mTheora(std::move(theora)) {
  const th_info& info = mTheora->info;
  mFormat = {
      .width = static_cast<int>(info.pic_width),
      .height = static_cast<int>(info.pic_height),
      .framesPerSecond = static_cast<double>(info.fps_numerator) / info.fps_denominator,
      .grey = th_comment_query_count(&mTheora->comment, const_cast<char*>(kGreyTag)) > 0,
  };
}

MovieVideo::~MovieVideo() = default;

bool MovieVideo::DecodeFrame() {
  ogg_packet packet;
  if (!mTheora->packets.Next(packet)) return false;
  if (th_decode_packetin(mTheora->decoder, &packet, nullptr) < 0) return false;
  ++mFramesDecoded;
  return true;
}

bool MovieVideo::Ended() const { return mTheora->packets.Ended(); }

MovieVideo::Picture MovieVideo::GetPicture() const {
  th_ycbcr_buffer planes;
  if (mFramesDecoded == 0 || th_decode_ycbcr_out(mTheora->decoder, planes) != 0) return {};
  const th_info& info = mTheora->info;
  return {Crop(planes[0], info), Crop(planes[1], info), Crop(planes[2], info)};
}

}  // namespace platform
