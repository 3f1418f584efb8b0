#include "mkdisc/audio/MoggWriter.h"

#include <vorbis/vorbisenc.h>

#include <algorithm>

#include "engine/os/stream/MemStream.h"
#include "engine/synth/stream/OggMap.h"
#include "engine/synth/stream/VorbisReader.h"

namespace mkdisc {
namespace {

/// Encodes a clip into pages, and notes the places where decoding can start.
class OggEncoder {
 public:
  OggEncoder() {
    constexpr int kSerialNumber = 1;
    vorbis_info_init(&mInfo);
    ogg_stream_init(&mStream, kSerialNumber);
  }
  OggEncoder(const OggEncoder&) = delete;
  ~OggEncoder() {
    ogg_stream_clear(&mStream);
    vorbis_block_clear(&mBlock);
    vorbis_dsp_clear(&mDsp);
    vorbis_info_clear(&mInfo);
  }

  bool Encode(const AudioClip& clip, float quality) {
    constexpr size_t kChunkFrames = 4096;
    if (!SetUp(clip, quality)) return false;
    WriteHeaders();
    const size_t frames = clip.Frames();
    for (size_t first = 0; first < frames; first += kChunkFrames) {
      Submit(clip, first, std::min(kChunkFrames, frames - first));
      WritePackets();
    }
    vorbis_analysis_wrote(&mDsp, 0);
    WritePackets();
    return true;
  }

  const std::vector<uint8_t>& Bytes() const { return mBytes; }
  const std::vector<OggMap::Entry>& EntryPoints() const { return mEntryPoints; }

 private:
  bool SetUp(const AudioClip& clip, float quality) {
    // The channels are separate parts. Coupled, they would leak into each other, and the sixth of
    // six would be taken for a subwoofer and lose all but its bass.
    int coupled = 0;
    return vorbis_encode_setup_vbr(&mInfo, clip.channels.size(), clip.sampleRate, quality) == 0 &&
           vorbis_encode_ctl(&mInfo, OV_ECTL_COUPLING_SET, &coupled) == 0 &&
           vorbis_encode_setup_init(&mInfo) == 0 && vorbis_analysis_init(&mDsp, &mInfo) == 0 &&
           vorbis_block_init(&mDsp, &mBlock) == 0;
  }

  void WriteHeaders() {
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    ogg_packet packets[3];
    vorbis_analysis_headerout(&mDsp, &comment, &packets[0], &packets[1], &packets[2]);
    for (ogg_packet& packet : packets) ogg_stream_packetin(&mStream, &packet);
    vorbis_comment_clear(&comment);
    FlushPages();
  }

  void Submit(const AudioClip& clip, size_t first, size_t count) {
    float** buffers = vorbis_analysis_buffer(&mDsp, count);
    for (const std::vector<float>& channel : clip.channels) {
      float* buffer = *buffers++;
      for (size_t i = 0; i < count; ++i)
        buffer[i] = first + i < channel.size() ? channel[first + i] : 0;
    }
    vorbis_analysis_wrote(&mDsp, count);
  }

  void WritePackets() {
    while (vorbis_analysis_blockout(&mDsp, &mBlock) == 1) {
      vorbis_analysis(&mBlock, nullptr);
      vorbis_bitrate_addblock(&mBlock);
      for (ogg_packet packet; vorbis_bitrate_flushpacket(&mDsp, &packet);) WritePacket(packet);
    }
  }

  // Pages end with a packet. A decoder that starts at one gives nothing for its first packet, so
  // its output begins at that packet's position. The last page is no entry point, because from
  // there a decoder cannot tell how much to trim off the end.
  void WritePacket(ogg_packet& packet) {
    constexpr int kPageFrames = 8192;
    if (!mPageStart) mPageStart = static_cast<int32_t>(packet.granulepos);
    ogg_stream_packetin(&mStream, &packet);
    if (!packet.e_o_s && packet.granulepos - *mPageStart < kPageFrames) return;
    if (!packet.e_o_s) mEntryPoints.push_back({static_cast<int32_t>(mBytes.size()), *mPageStart});
    mPageStart.reset();
    FlushPages();
  }

  void FlushPages() {
    for (ogg_page page; ogg_stream_flush_fill(&mStream, &page, INT32_MAX);) {
      mBytes.insert(mBytes.end(), page.header, page.header + page.header_len);
      mBytes.insert(mBytes.end(), page.body, page.body + page.body_len);
    }
  }

  vorbis_info mInfo{};
  vorbis_dsp_state mDsp{};
  vorbis_block mBlock{};
  ogg_stream_state mStream{};
  std::optional<int32_t> mPageStart;
  std::vector<uint8_t> mBytes;
  std::vector<OggMap::Entry> mEntryPoints{OggMap::Entry{}};
};

void WriteHeader(BinStream& out, const std::vector<OggMap::Entry>& entryPoints, int frames) {
  constexpr int32_t kVersion = 10;
  constexpr int32_t kMapVersion = 16;
  constexpr int kFixedBytes = 5 * sizeof(int32_t);
  constexpr int kEntryBytes = 2 * sizeof(int32_t);
  constexpr int kMaxEntries = (VorbisReader::kMaxHeaderBytes - kFixedBytes) / kEntryBytes;
  constexpr int kFinestGranularity = 10000;

  const int32_t granularity = std::max(kFinestGranularity, frames / kMaxEntries + 1);
  const int32_t count = frames / granularity + 1;
  out << kVersion << kFixedBytes + count * kEntryBytes << kMapVersion << granularity << count;
  auto point = entryPoints.begin();
  for (int i = 0; i < count; ++i) {
    while (point + 1 != entryPoints.end() && point[1].sample <= i * granularity) ++point;
    out << point->byteOffset << point->sample;
  }
}

}  // namespace

std::optional<std::vector<uint8_t>> EncodeMogg(const AudioClip& clip, float quality) {
  OggEncoder encoder;
  if (clip.channels.empty() || !encoder.Encode(clip, quality)) return std::nullopt;

  MemStream out(/*littleEndian=*/true);
  WriteHeader(out, encoder.EntryPoints(), static_cast<int>(clip.Frames()));
  out.Write(encoder.Bytes().data(), static_cast<int>(encoder.Bytes().size()));
  return out.TakeBytes();
}

std::optional<std::vector<uint8_t>> EncodeVorbis(const AudioClip& clip, float quality) {
  OggEncoder encoder;
  if (clip.channels.empty() || !encoder.Encode(clip, quality)) return std::nullopt;
  return encoder.Bytes();
}

}  // namespace mkdisc
