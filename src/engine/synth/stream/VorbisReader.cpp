#include "engine/synth/stream/VorbisReader.h"

#include <algorithm>

#include "engine/os/file/File.h"
#include "engine/os/stream/BufStream.h"
#include "engine/synth/stream/StandardStream.h"
#include "engine/system/Timer.h"

VorbisReader::VorbisReader(File& file, StandardStream& stream) : mFile(file), mStream(stream) {
  ReadHeader();
}

void VorbisReader::ReadHeader() {
  std::vector<uint8_t> header(kMaxHeaderBytes);
  header.resize(std::max(mFile.Read(header.data(), kMaxHeaderBytes), 0));

  BufStream in(header, /*littleEndian=*/true);
  in.SkipRevision();
  mOggOffset = in.ReadInRange(0, mFile.Size());
  mMap.Read(in, mFile.Size() - mOggOffset);
  if (in.Fail()) return SetFailed("its header is damaged: " + in.FailReason());
  mFile.Seek(mOggOffset);
}

void VorbisReader::Poll(float budgetMs) {
  if (Fail()) return;
  if (mPendingSeek && mDecoder.HasFormat()) DoSeek(*std::exchange(mPendingSeek, std::nullopt));

  Timer timer;
  timer.Start();
  while (!mDone && timer.Ms() < budgetMs && Step()) {
  }
}

void VorbisReader::Seek(int sample) {
  mPendingSeek = std::max(sample, 0);
  mDone = false;
}

void VorbisReader::DoSeek(int sample) {
  const OggMap::Entry entry = mMap.GetSeekPos(sample);
  mDecoder.Restart();
  mFile.Seek(mOggOffset + entry.byteOffset);
  mSamplesToSkip = std::max(sample - entry.sample, 0);
}

bool VorbisReader::Step() {
  const VorbisDecoder::Pending samples = mDecoder.Peek();
  return samples.count > 0 ? TryConsumeData(samples) : TryDecode();
}

bool VorbisReader::TryConsumeData(const VorbisDecoder::Pending& samples) {
  const int skipped = std::min(mSamplesToSkip, samples.count);
  mSamplesToSkip -= skipped;
  const int taken = skipped > 0
                        ? skipped
                        : mStream.ConsumeData(samples.channels, samples.count, samples.startSample);
  mDecoder.Take(taken);
  return taken > 0;
}

bool VorbisReader::TryDecode() {
  const bool hadFormat = mDecoder.HasFormat();
  const VorbisDecoder::Result result = mDecoder.Decode();
  if (result == VorbisDecoder::Result::kNeedsInput) return DoFileRead();
  if (result == VorbisDecoder::Result::kDamaged) {
    SetFailed("its Ogg Vorbis data is damaged");
    return false;
  }
  if (hadFormat || !mDecoder.HasFormat()) return true;

  // The stream may answer with a seek, which the next poll makes.
  mStream.InitInfo(mDecoder.Channels(), mDecoder.SampleRate());
  return false;
}

bool VorbisReader::DoFileRead() {
  constexpr int kReadBytes = 16384;
  if (mDecoder.SawEnd() || mFile.Eof()) {
    EndData();
    return false;
  }
  if (!ReadsEnabled()) return false;

  const int bytes = mFile.Read(mDecoder.InputBuffer(kReadBytes).data(), kReadBytes);
  if (bytes <= 0 || mFile.Fail()) {
    SetFailed("the file cannot be read");
    return false;
  }
  mDecoder.InputWritten(bytes);
  return true;
}

void VorbisReader::EndData() {
  if (!mDecoder.HasFormat() || (!mDecoder.SawEnd() && mDecoder.HasPartialPage())) {
    return SetFailed("the file is cut short");
  }
  mDone = true;
}
