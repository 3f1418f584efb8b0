#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/os/stream/Chunks.h"

struct WaveFileMarker {
  int32_t position = 0;  ///< In frames.
  int32_t id = 0;
  String name;

  bool operator==(const WaveFileMarker&) const = default;
};

/// What the header of a RIFF WAVE file says. A file that lacks its format or its data has no
/// samples.
class WaveFile {
 public:
  static constexpr uint16_t kPcmTag = 1;

  struct Format {
    uint16_t tag = 0;
    uint16_t channels = 0;
    uint32_t sampleRate = 0;
    uint32_t bytesPerSecond = 0;
    uint16_t blockAlign = 0;  ///< The bytes in a frame.
    uint16_t bitsPerSample = 0;
  };

  /// The stream is little-endian, and must outlive this object.
  explicit WaveFile(BinStream& in);

  const Format& GetFormat() const { return mFormat; }
  /// The header is whole, and the samples are 16-bit integers.
  bool IsPcm16() const;
  /// In frames.
  int NumSamples() const { return mNumSamples; }
  /// By position.
  const std::vector<WaveFileMarker>& Markers() const { return mMarkers; }

 private:
  friend class WaveFileData;

  /// The chunk reader, standing at the first chunk with this id if there is one.
  const IListChunk& Locate(std::string_view id);
  void ReadFormat();
  void ReadCues();
  void ReadLabels();

  IListChunk mChunks;
  Format mFormat;
  int mNumSamples = 0;
  std::vector<WaveFileMarker> mMarkers;
};

/// A stream over the sample data of a WAVE file.
class WaveFileData : public IDataChunk {
 public:
  explicit WaveFileData(WaveFile& file) : IDataChunk(file.Locate("data")) {}

  /// Fills `samples` from 16-bit data.
  void ReadSamples(std::span<int16_t> samples);
};

/// Writes a mono 16-bit file. False when it cannot be written.
bool WriteWav(std::string_view path, int sampleRate, std::span<const int16_t> samples);
