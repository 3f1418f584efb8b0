#include "platform/movie/MovieAudio.h"

#include <vorbis/codec.h>

#include <algorithm>
#include <cmath>

#include "platform/movie/OggPackets.h"

namespace platform {
namespace {

constexpr char kSignature[] = "\x01vorbis";
constexpr int kNumHeaders = 3;
constexpr int kMaxSampleRate = 192'000;

int16_t ToPcm(float sample) {
  return static_cast<int16_t>(std::lrint(std::min(std::max(-32768.0f, sample * 32768), 32767.0f)));
}

}  // namespace

class MovieAudio::Vorbis {
 public:
  Vorbis(MovieSource& source, int serial) : mPackets(source, serial) {
    vorbis_info_init(&mInfo);
    vorbis_comment_init(&mComment);
  }

  ~Vorbis() {
    vorbis_block_clear(&mBlock);
    vorbis_dsp_clear(&mDsp);
    vorbis_comment_clear(&mComment);
    vorbis_info_clear(&mInfo);
  }

  bool Start() {
    for (int i = 0; i < kNumHeaders; ++i) {
      ogg_packet packet;
      if (!mPackets.Next(packet)) return false;
      if (vorbis_synthesis_headerin(&mInfo, &mComment, &packet) != 0) return false;
    }
    return mInfo.rate <= kMaxSampleRate && vorbis_synthesis_init(&mDsp, &mInfo) == 0 &&
           vorbis_block_init(&mDsp, &mBlock) == 0;
  }

  int Channels() const { return mInfo.channels; }
  int SampleRate() const { return mInfo.rate; }

  /// Decodes until samples are waiting, and returns how many: 0 at the end, -1 after damage.
  int Prepare() {
    while (vorbis_synthesis_pcmout(&mDsp, nullptr) == 0) {
      ogg_packet packet;
      if (!mPackets.Next(packet)) return mPackets.Ended() ? 0 : -1;
      if (vorbis_synthesis(&mBlock, &packet) != 0) return -1;
      vorbis_synthesis_blockin(&mDsp, &mBlock);
    }
    return vorbis_synthesis_pcmout(&mDsp, nullptr);
  }

  /// Moves waiting samples into `tracks`, one for each channel.
  void Take(int count, std::span<std::vector<int16_t>> tracks) {
    float** channels = nullptr;
    vorbis_synthesis_pcmout(&mDsp, &channels);
    for (std::vector<int16_t>& track : tracks) {
      track.resize(count);
      std::ranges::transform(std::span(*channels++, count), track.begin(), ToPcm);
    }
    vorbis_synthesis_read(&mDsp, count);
  }

 private:
  OggPackets mPackets;
  vorbis_info mInfo{};
  vorbis_comment mComment{};
  vorbis_dsp_state mDsp{};
  vorbis_block mBlock{};
};

std::unique_ptr<MovieAudio> MovieAudio::Open(MovieSource& source) {
  if (OggPackets::FindStreams(source, "").empty()) return nullptr;
  std::unique_ptr<MovieAudio> audio(new MovieAudio(source));
  return audio->Start() ? std::move(audio) : nullptr;
}

MovieAudio::MovieAudio(MovieSource& source) : mSource(source) {}

MovieAudio::~MovieAudio() = default;

bool MovieAudio::Start() {
  mStreams.clear();
  mPosition = 0;
  int numTracks = 0;
  for (const int serial : OggPackets::FindStreams(mSource, kSignature)) {
    Vorbis& stream = *mStreams.emplace_back(std::make_unique<Vorbis>(mSource, serial));
    if (!stream.Start()) return false;
    mSampleRate = mStreams.front()->SampleRate();
    numTracks += stream.Channels();
    if (stream.SampleRate() != mSampleRate || numTracks > kMaxTracks) return false;
  }
  if (mTracks.empty()) mTracks.resize(numTracks);
  return numTracks == NumTracks();
}

int MovieAudio::Decode(int maxSamples) {
  for (std::vector<int16_t>& track : mTracks) track.clear();
  if (mFailed || mStreams.empty() || maxSamples <= 0) return 0;
  int count = maxSamples;
  for (const auto& stream : mStreams) count = std::min(count, stream->Prepare());
  mFailed = count < 0;
  if (count <= 0) return 0;

  std::span tracks(mTracks);
  for (const auto& stream : mStreams) {
    stream->Take(count, tracks.first(stream->Channels()));
    tracks = tracks.subspan(stream->Channels());
  }
  mPosition += count;
  return count;
}

void MovieAudio::Seek(int64_t sample) {
  if (sample < mPosition && !mFailed) mFailed = !Start();
  while (Decode(std::clamp<int64_t>(sample - mPosition, 0, INT32_MAX)) > 0) {
  }
}

}  // namespace platform
