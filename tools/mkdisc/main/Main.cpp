// The data compiler: builds the disc folder that the game reads from the sources in data/.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "engine/os/System.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/audio/AudioConverters.h"
#include "mkdisc/character/ClipMotion.h"
#include "mkdisc/fonts/FontConverters.h"
#include "mkdisc/movie/MovieConverter.h"
#include "mkdisc/shapes/ShapeReader.h"
#include "mkdisc/song/SongConverters.h"
#include "mkdisc/textures/TextureWriter.h"
#include "platform/machine/Storage.h"

namespace {

constexpr char kUsage[] = R"(Usage: mkdisc SOURCES RESULT [CODE]
Makes a pack of the songs in the folder SOURCES, or the game's own disc. Once more, it makes what has
changed since. CODE is for the build: the folder of mkdisc's own source.
)";

/// Each area adds its converters and computed fields here.
mkdisc::Toolset MakeToolset() {
  mkdisc::Toolset toolset;
  mkdisc::AddAudioConverters(toolset);
  mkdisc::AddFontConverters(toolset);
  mkdisc::AddMovieConverter(toolset);
  mkdisc::AddSongConverters(toolset);
  mkdisc::AddTextureConverters(toolset);
  toolset.hooks["Mesh.shape"] = mkdisc::SetMeshShape;
  toolset.hooks["CharClipSamples.motion"] = mkdisc::SetClipMotion;
  return toolset;
}

/// A long song takes a minute, in which nobody should have to wonder whether anything happens.
void AnnounceSongs(mkdisc::Toolset& toolset) {
  for (mkdisc::Converter& converter : toolset.converters) {
    if (converter.suffix != ".song" && converter.suffix != ".score") continue;
    converter.convert = [convert = converter.convert](mkdisc::Job& job) {
      std::printf("Making %s\n", job.Source().c_str());
      std::fflush(stdout);
      convert(job);
    };
  }
}

}  // namespace

int main(int argc, char** argv) {
  const std::vector<std::string_view> arguments(argv + 1, argv + argc);
  const bool asksForHelp =
      std::ranges::count(arguments, "--help") > 0 || std::ranges::count(arguments, "-h") > 0;
  if (asksForHelp || (argc != 3 && argc != 4)) {
    std::fputs(kUsage, asksForHelp ? stdout : stderr);
    return asksForHelp ? EXIT_SUCCESS : EXIT_FAILURE;
  }
  const mkdisc::BuildOptions options{
      .dataFolder = platform::AbsolutePath(argv[1]),
      .discFolder = platform::AbsolutePath(argv[2]),
      .codeFolder = argc == 4 ? platform::AbsolutePath(argv[3]) : "",
      .program = platform::AbsolutePath(argv[0]),
      .threads = std::max<int>(1, std::thread::hardware_concurrency()),
  };
  SystemInit({.configFile = "", .discFolder = options.dataFolder, .useDevices = false});
  mkdisc::Toolset toolset = MakeToolset();
  if (options.codeFolder.empty()) AnnounceSongs(toolset);
  const mkdisc::BuildReport report = mkdisc::BuildDisc(options, toolset);
  SystemTerminate();

  if (report.errors.empty() && report.converted + report.upToDate == 0) {
    std::fprintf(stderr, "There are no songs in %s\n", options.dataFolder.c_str());
    return EXIT_FAILURE;
  }
  for (const String& remark : report.remarks) std::printf("%s\n", remark.c_str());
  for (const String& error : report.errors) std::fprintf(stderr, "%s\n", error.c_str());
  if (report.converted > 0) {
    std::printf("mkdisc: %d converted, %d up to date\n", report.converted, report.upToDate);
  }
  return report.errors.empty() ? EXIT_SUCCESS : EXIT_FAILURE;
}
