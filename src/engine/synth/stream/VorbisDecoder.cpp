#include "engine/synth/stream/VorbisDecoder.h"

#include <vorbis/codec.h>

#include <algorithm>
#include <cstdint>

namespace {

constexpr int kHeaderPackets = 3;

}  // namespace

struct VorbisDecoder::State {
  State() {
    ogg_sync_init(&sync);
    vorbis_info_init(&info);
    vorbis_comment_init(&comment);
  }
  ~State() {
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&dsp);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
    ogg_stream_clear(&stream);
    ogg_sync_clear(&sync);
  }

  bool TakeHeader(ogg_packet& packet) {
    if (vorbis_synthesis_headerin(&info, &comment, &packet) != 0) return false;
    if (headersRead + 1 == kHeaderPackets) {
      if (vorbis_synthesis_init(&dsp, &info) != 0) return false;
      vorbis_block_init(&dsp, &block);
    }
    ++headersRead;
    return true;
  }

  bool TakeAudio(ogg_packet& packet) {
    const int error = vorbis_synthesis(&block, &packet);
    // A seek to the very start meets the headers again.
    if (error == OV_ENOTAUDIO) return true;
    return error == 0 && vorbis_synthesis_blockin(&dsp, &block) == 0;
  }

  ogg_sync_state sync{};
  ogg_stream_state stream{};
  vorbis_info info{};
  vorbis_comment comment{};
  vorbis_dsp_state dsp{};
  vorbis_block block{};
  bool hasStream = false;
  int headersRead = 0;
  /// A seek may land between pages. At any other time, bytes that are no page are damage.
  bool findingPage = false;
};

VorbisDecoder::VorbisDecoder() : mState(std::make_unique<State>()) {}

VorbisDecoder::~VorbisDecoder() = default;

std::span<char> VorbisDecoder::InputBuffer(int bytes) {
  return {ogg_sync_buffer(&mState->sync, bytes), static_cast<size_t>(bytes)};
}

void VorbisDecoder::InputWritten(int bytes) { ogg_sync_wrote(&mState->sync, bytes); }

VorbisDecoder::Result VorbisDecoder::Decode() {
  ogg_packet packet;
  const int got = mState->hasStream ? ogg_stream_packetout(&mState->stream, &packet) : 0;
  if (got == 0) return ReadPage();
  if (got < 0) return Result::kDamaged;
  const bool taken = HasFormat() ? mState->TakeAudio(packet) : mState->TakeHeader(packet);
  return taken ? Result::kProgress : Result::kDamaged;
}

VorbisDecoder::Result VorbisDecoder::ReadPage() {
  State& state = *mState;
  ogg_page page;
  const int got = SawEnd() ? 0 : ogg_sync_pageout(&state.sync, &page);
  if (got == 0) return Result::kNeedsInput;
  if (got < 0) return state.findingPage ? Result::kProgress : Result::kDamaged;

  state.findingPage = false;
  if (!std::exchange(state.hasStream, true))
    ogg_stream_init(&state.stream, ogg_page_serialno(&page));
  return ogg_stream_pagein(&state.stream, &page) == 0 ? Result::kProgress : Result::kDamaged;
}

void VorbisDecoder::Restart() {
  ogg_sync_reset(&mState->sync);
  ogg_stream_reset(&mState->stream);
  vorbis_synthesis_restart(&mState->dsp);
  mState->findingPage = true;
}

bool VorbisDecoder::HasFormat() const { return mState->headersRead == kHeaderPackets; }

int VorbisDecoder::Channels() const { return mState->info.channels; }

int VorbisDecoder::SampleRate() const {
  return static_cast<int>(std::min<long>(mState->info.rate, INT32_MAX));
}

VorbisDecoder::Pending VorbisDecoder::Peek() {
  if (!HasFormat()) return {};
  float** channels = nullptr;
  const int count = vorbis_synthesis_pcmout(&mState->dsp, &channels);
  const int64_t end = mState->dsp.granulepos;
  return {channels, count, end >= 0 && end <= INT32_MAX ? static_cast<int>(end) - count : -1};
}

void VorbisDecoder::Take(int count) { vorbis_synthesis_read(&mState->dsp, count); }

bool VorbisDecoder::SawEnd() const { return mState->stream.e_o_s != 0; }

bool VorbisDecoder::HasPartialPage() const { return mState->sync.fill > mState->sync.returned; }
