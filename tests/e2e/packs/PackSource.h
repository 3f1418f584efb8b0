#pragma once

#include <string>
#include <string_view>

#include "support/TempFolder.h"

/// Runs the program, and gives all that it says.
std::string RunMkdisc(const TempFolder& source, std::string_view packFolder);

/// What a chart of ten seconds has, besides a gem on each beat.
struct ChartShape {
  std::string_view parts = "DRUMS BASS GUITAR VOCALS";
  std::string_view end = "[end]";
  int endTick = 9600;
  bool hasHard = true;
  bool hasPhrases = true;
};

/// A player's own song in the files that mkdisc makes a pack of. There are a chart and
/// "mono.wav" from the start.
class PackSource {
 public:
  explicit PackSource(std::string_view name = "tune");

  void WriteChart(const ChartShape& shape) const;
  /// A file beside the song.
  void Write(std::string_view name, std::string_view bytes) const;
  std::string Read(std::string_view name) const;
  /// Writes the song's own file.
  void WriteSong(std::string_view record, std::string_view tracks) const;

  std::string MakePack(std::string_view packFolder) const { return RunMkdisc(mFolder, packFolder); }

 private:
  std::string mName;
  TempFolder mFolder;
};

/// A WAVE file with a quiet tone.
struct WaveShape {
  int bits = 16;
  int channels = 1;
  int sampleRate = 8000;
  bool isExtensible = false;
  double seconds = 12;
};
std::string WaveFileBytes(const WaveShape& shape);
