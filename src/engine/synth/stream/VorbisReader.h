#pragma once

#include <optional>

#include "engine/synth/stream/OggMap.h"
#include "engine/synth/stream/StreamReader.h"
#include "engine/synth/stream/VorbisDecoder.h"

class File;
class StandardStream;

/// Reads a .mogg file: one Ogg Vorbis stream whose channels are the tracks of a song, behind a
/// little-endian header. That holds a version, the offset of the Ogg data and an OggMap.
///
/// A lost page would put the rest of the song out of time, so any damage fails the reader.
class VorbisReader : public StreamReader {
 public:
  static constexpr int kMaxHeaderBytes = 20000;

  VorbisReader(File& file, StandardStream& stream);

  void Poll(float budgetMs) override;
  void Seek(int sample) override;
  bool Done() const override { return mDone; }

 private:
  void ReadHeader();
  void DoSeek(int sample);

  // Each answers whether there may be more to do in this poll.
  bool Step();
  bool TryConsumeData(const VorbisDecoder::Pending& samples);
  bool TryDecode();
  bool DoFileRead();

  void EndData();

  File& mFile;
  StandardStream& mStream;
  int mOggOffset = 0;
  OggMap mMap;
  VorbisDecoder mDecoder;
  std::optional<int> mPendingSeek;
  int mSamplesToSkip = 0;
  bool mDone = false;
};
