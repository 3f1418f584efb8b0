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

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3 && argc != 4) {
    std::fputs("usage: mkdisc DATA_FOLDER DISC_FOLDER [CONVERTER_CODE_FOLDER]\n", stderr);
    return EXIT_FAILURE;
  }
  const mkdisc::BuildOptions options{
      .dataFolder = platform::AbsolutePath(argv[1]),
      .discFolder = platform::AbsolutePath(argv[2]),
      .codeFolder = argc == 4 ? platform::AbsolutePath(argv[3]) : "",
      .program = platform::AbsolutePath(argv[0]),
      .threads = std::max<int>(1, std::thread::hardware_concurrency()),
  };
  SystemInit({.configFile = "", .discFolder = options.dataFolder, .useDevices = false});
  const mkdisc::BuildReport report = mkdisc::BuildDisc(options, MakeToolset());
  SystemTerminate();

  for (const String& remark : report.remarks) std::printf("%s\n", remark.c_str());
  for (const String& error : report.errors) std::fprintf(stderr, "%s\n", error.c_str());
  if (report.converted > 0) {
    std::printf("mkdisc: %d converted, %d up to date\n", report.converted, report.upToDate);
  }
  return report.errors.empty() ? EXIT_SUCCESS : EXIT_FAILURE;
}
