#include "mkdisc/movie/MovieWriter.h"

#include <theora/theoraenc.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "mkdisc/audio/MoggWriter.h"
#include "platform/movie/MovieVideo.h"

namespace mkdisc {
namespace {

/// An Ogg page, and the time that decides its place among those of the other stream.
struct Page {
  // Every stream's first page comes before any other header, and every header before any data.
  static constexpr double kOpening = -2;
  static constexpr double kHeader = -1;

  Page(const ogg_page& page, double time) : seconds(ogg_page_bos(&page) ? kOpening : time) {
    bytes.assign(page.header, page.header + page.header_len);
    bytes.insert(bytes.end(), page.body, page.body + page.body_len);
  }

  double seconds = 0;
  std::vector<uint8_t> bytes;
};

/// The inverse of what the renderer does: it takes the black level off, and does not stretch luma.
std::array<float, 3> ToVideoColor(Rgba color) {
  constexpr float kBlack = 16;
  constexpr float kNeutral = 128;
  const float luma = 0.299f * color.r + 0.587f * color.g + 0.114f * color.b;
  return {kBlack + luma, kNeutral + (color.b - luma) / 2, kNeutral + (color.r - luma) / 1.6f};
}

class VideoEncoder {
 public:
  explicit VideoEncoder(const MovieRecipe& recipe) : mRecipe(recipe) {
    constexpr int kSerialNumber = 2;  // The sound's stream has the number 1.
    constexpr int kBlockSide = 16;
    ogg_stream_init(&mStream, kSerialNumber);
    th_info_init(&mInfo);
    mInfo.pic_width = recipe.width;
    mInfo.pic_height = recipe.height;
    mInfo.frame_width = RoundUp(recipe.width, kBlockSide);
    mInfo.frame_height = RoundUp(recipe.height, kBlockSide);
    mInfo.fps_numerator = recipe.framesPerSecond;
    mInfo.fps_denominator = 1;
    mInfo.pixel_fmt = TH_PF_420;
    mInfo.quality = recipe.quality;
    mEncoder = th_encode_alloc(&mInfo);
  }
  VideoEncoder(const VideoEncoder&) = delete;
  ~VideoEncoder() {
    th_encode_free(mEncoder);
    ogg_stream_clear(&mStream);
  }

  bool Encode(std::vector<Page>& pages) {
    if (!mEncoder) return false;
    WriteHeaders();
    FlushPages(Page::kHeader, pages);
    std::vector<Rgba> pixels(mRecipe.width * mRecipe.height);
    for (int frame = 0; frame < mRecipe.numFrames; ++frame) {
      mRecipe.paint(frame, pixels);
      if (!WriteFrame(pixels, frame + 1 == mRecipe.numFrames)) return false;
      FlushPages((frame + 1.0) / mRecipe.framesPerSecond, pages);
    }
    return true;
  }

 private:
  void WriteHeaders() {
    th_comment comment;
    th_comment_init(&comment);
    if (mRecipe.grey) {
      th_comment_add_tag(&comment, const_cast<char*>(platform::MovieVideo::kGreyTag),
                         const_cast<char*>("1"));
    }
    for (ogg_packet packet; th_encode_flushheader(mEncoder, &comment, &packet) > 0;) {
      ogg_stream_packetin(&mStream, &packet);
    }
    th_comment_clear(&comment);
  }

  bool WriteFrame(std::span<const Rgba> pixels, bool last) {
    std::array<std::vector<uint8_t>, 3> samples;
    th_ycbcr_buffer planes;
    for (int i = 0; i < std::ssize(samples); ++i) {
      const int reduction = i == 0 ? 1 : 2;
      const int width = mInfo.frame_width / reduction;
      const int height = mInfo.frame_height / reduction;
      samples[i].resize(width * height);
      planes[i] = {width, height, width, samples[i].data()};
    }
    for (int y = 0; y < planes[0].height; y += 2) {
      for (int x = 0; x < planes[0].width; x += 2) WriteSquare(pixels, x, y, planes);
    }
    if (th_encode_ycbcr_in(mEncoder, planes) != 0) return false;
    for (ogg_packet packet; th_encode_packetout(mEncoder, last, &packet) > 0;) {
      ogg_stream_packetin(&mStream, &packet);
    }
    return true;
  }

  /// Four pixels share their chroma. The picture's edges go on for ever.
  void WriteSquare(std::span<const Rgba> pixels, int left, int top, th_ycbcr_buffer& planes) const {
    const auto sample = [](float value) {
      return static_cast<uint8_t>(std::min(std::max(value, 0.0f), 255.0f) + 0.5f);
    };
    std::array<float, 3> sum{};
    for (const int y : {top, top + 1}) {
      for (const int x : {left, left + 1}) {
        const auto color = ToVideoColor(pixels[std::min(y, mRecipe.height - 1) * mRecipe.width +
                                               std::min(x, mRecipe.width - 1)]);
        planes[0].data[y * planes[0].stride + x] = sample(color[0]);
        for (const int i : {1, 2}) sum[i] += color[i];
      }
    }
    for (const int i : {1, 2}) {
      planes[i].data[top / 2 * planes[i].stride + left / 2] = sample(sum[i] / 4);
    }
  }

  void FlushPages(double seconds, std::vector<Page>& pages) {
    for (ogg_page page; ogg_stream_flush(&mStream, &page);) pages.emplace_back(page, seconds);
  }

  const MovieRecipe& mRecipe;
  th_info mInfo{};
  th_enc_ctx* mEncoder = nullptr;
  ogg_stream_state mStream{};
};

bool EncodeSound(const AudioClip& sound, std::vector<Page>& pages) {
  const std::optional<std::vector<uint8_t>> file = EncodeVorbis(sound);
  if (!file) return false;
  ogg_sync_state reader;
  ogg_sync_init(&reader);
  std::ranges::copy(*file, ogg_sync_buffer(&reader, file->size()));
  ogg_sync_wrote(&reader, file->size());
  double seconds = Page::kHeader;
  for (ogg_page page; ogg_sync_pageout(&reader, &page) > 0;) {
    const double samples = ogg_page_granulepos(&page);
    if (samples > 0) seconds = samples / sound.sampleRate;
    pages.emplace_back(page, seconds);
  }
  ogg_sync_clear(&reader);
  return true;
}

}  // namespace

std::optional<std::vector<uint8_t>> EncodeMovie(const MovieRecipe& recipe) {
  std::vector<Page> pages;
  if (recipe.numFrames <= 0 || !VideoEncoder(recipe).Encode(pages)) return std::nullopt;
  if (!recipe.sound.channels.empty() && !EncodeSound(recipe.sound, pages)) return std::nullopt;

  std::ranges::stable_sort(pages, {}, &Page::seconds);
  std::vector<uint8_t> file;
  for (const Page& page : pages) file.insert(file.end(), page.bytes.begin(), page.bytes.end());
  return file;
}

std::vector<uint8_t> EncodeTextureVideo(const MovieRecipe& recipe) {
  constexpr int32_t kMagic = 0x5349565F;
  constexpr int32_t kVersion = 1;
  constexpr int32_t kFourBitFormat = 8;

  MemStream out;
  out << kMagic << kVersion << recipe.width << recipe.height << recipe.numFrames << kFourBitFormat;
  std::vector<Rgba> pixels(recipe.width * recipe.height);
  RndBitmap picture;
  picture.Create(recipe.width, recipe.height, 0, 32, RndBitmap::kRedFirst, nullptr,
                 reinterpret_cast<uint8_t*>(pixels.data()));
  for (int frame = 0; frame < recipe.numFrames; ++frame) {
    recipe.paint(frame, pixels);
    for (Rgba& pixel : pixels) pixel.a = kOpaqueAlpha;
    RndBitmap compressed;
    compressed.Create(picture, 4, RndBitmap::kTiledDxt1);
    out.Write(compressed.Pixels(), compressed.PixelBytes());
  }
  return out.TakeBytes();
}

}  // namespace mkdisc
