#pragma once

#include <memory>
#include <span>

/// Turns the bytes of one Ogg Vorbis stream into samples, a small step at a time. Owned by a
/// VorbisReader.
class VorbisDecoder {
 public:
  enum class Result { kProgress, kNeedsInput, kDamaged };

  /// Decoded samples that have not been taken yet.
  struct Pending {
    const float* const* channels = nullptr;
    int count = 0;
    int startSample = -1;  ///< Negative until a page has told where we are.
  };

  VorbisDecoder();
  ~VorbisDecoder();

  /// Room for more input; then say how much of it was filled.
  std::span<char> InputBuffer(int bytes);
  void InputWritten(int bytes);

  /// Takes one packet: a header, or else a block of audio. No samples may be pending.
  Result Decode();
  /// Forgets all input and samples, so that input can go on from any page.
  void Restart();

  bool HasFormat() const;
  int Channels() const;
  int SampleRate() const;

  Pending Peek();
  void Take(int count);

  /// The stream's last page has been met; whatever follows it is not ours.
  bool SawEnd() const;
  /// The input so far stops in the middle of a page.
  bool HasPartialPage() const;

 private:
  struct State;

  Result ReadPage();

  std::unique_ptr<State> mState;
};
