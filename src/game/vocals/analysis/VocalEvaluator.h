#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "game/vocals/analysis/SpeechAnalysis.h"

class VocalInterpreter;

/// Makes and compares analyses of speech, and reads those of a song's own singer from its reference
/// file. A vocal scorer owns it.
///
/// The file is 'P', the version, the frames a second and a zero, and then a record for each frame:
/// either 0, or its whole length, its entries and its length again. An entry is an analysis, or a 0
/// for one that is all zeros.
class VocalEvaluator {
 public:
  static constexpr int kMaxAnalysesPerFrame = 8;

  /// Analyses the frame that ends with the new samples, and returns its mean power.
  static float EvaluateFrame(VocalInterpreter& interpreter, std::span<const int16_t> samples,
                             SpeechAnalysis& out);
  static bool IsVoiced(const SpeechAnalysis& analysis);
  /// How alike two frames are, from 0 to 1. A greater tolerance forgives more.
  static float ScoreFrame(const SpeechAnalysis& a, const SpeechAnalysis& b, float tolerance);

  /// Reads a file, or with a frame rate creates one that has only its header. False when that
  /// cannot be done; no file is then in use.
  bool UseReferenceFile(std::string_view path, uint8_t framesPerSecond = 0);
  /// The analyses of the frame at a song time, which last until the next call. Times that rise by
  /// about a frame get consecutive frames. Nothing before time 0 or without a file; the end of the
  /// data, or a damaged frame, ends the use of the file.
  std::optional<std::span<const SpeechAnalysis>> GetAnalyses(float ms);

 private:
  bool ReadFile(std::string_view path);
  /// Moves the cursor to the frame nearest to a time, unless it is within one frame already.
  void Reposition(float ms);
  void ReleaseFile();
  float CursorMs() const { return static_cast<float>(mCursor) * mFrameMs; }

  std::vector<std::vector<SpeechAnalysis>> mFrames;
  size_t mCursor = 0;  ///< The next frame to give.
  float mFrameMs = 0.0f;
};
