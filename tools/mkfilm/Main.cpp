// Films the game as it plays itself. The script that it is given makes the object "film", which
// says when to start (`is_rolling`) and how long it takes (`seconds`), and directs every frame.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <semaphore>

#include "app/App.h"
#include "engine/obj/Message.h"
#include "engine/os/input/VirtualPad.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/synth/SynthWii.h"
#include "engine/system/data/DataFile.h"
#include "mkdisc/movie/MovieWriter.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Storage.h"

namespace {

constexpr int kFramesPerSecond = 30;
constexpr int kQuality = 34;
/// Songs are louder than the menus, among which the film is shown.
constexpr float kVolume = 0.5f;
/// Until the first picture of the venue is complete.
constexpr int kWarmUpFrames = 3;

/// Runs the game undrawn until the film is to start.
void Prepare(App& app, Vtn::Object& film) {
  app.SetDrawing(false);
  while (!film.Handle(Message("is_rolling"), true).Int()) app.RunFrame();
}

/// Polls for as long as the film shows a frame, and draws the last poll with all of the world at
/// once.
void RunToNextPicture(App& app) {
  for (int i = 1; i < App::kFramesPerSecond / kFramesPerSecond; ++i) app.RunFrame();
  TheRnd->ResetProcCounter();
  app.SetDrawing(true);
  app.RunFrame();
  app.SetDrawing(false);
}

std::vector<Rgba> ReadScreen() {
  const gpu::Image screen = TheWiiRnd->ReadScreen();
  std::vector<Rgba> pixels(screen.pixels.size());
  std::ranges::transform(screen.pixels, pixels.begin(), [](gpu::Color color) {
    return Rgba{color.red, color.green, color.blue, color.alpha};
  });
  return pixels;
}

/// Encodes each picture on another thread while the game goes on to the next.
std::optional<std::vector<uint8_t>> Film(App& app, Vtn::Object& film) {
  for (int i = 0; i < kWarmUpFrames; ++i) RunToNextPicture(app);
  std::vector<Rgba> picture = ReadScreen();
  std::binary_semaphore isPainted{0};
  std::counting_semaphore<> isTaken{1};

  const gpu::Size size = TheWiiRnd->ReadScreen().size;
  mkdisc::MovieRecipe recipe{.width = size.width,
                             .height = size.height,
                             .numFrames = film.Property("seconds").Int() * kFramesPerSecond,
                             .framesPerSecond = kFramesPerSecond,
                             .quality = kQuality,
                             .sound = {platform::kOutputRate, {{}, {}}}};
  recipe.paint = [&](int, std::span<Rgba> pixels) {
    isPainted.acquire();
    std::ranges::copy(picture, pixels.begin());
    isTaken.release();
  };
  TheWiiSynth->GetMixer().SetPump({.listener = [&](const platform::StereoBlock& block) {
    for (const float sample : block.left) recipe.sound.channels[0].push_back(kVolume * sample);
    for (const float sample : block.right) recipe.sound.channels[1].push_back(kVolume * sample);
  }});

  auto movie = std::async(std::launch::async, [&] {
    auto bytes = mkdisc::EncodeMovie(recipe);
    isTaken.release(recipe.numFrames);  // Nobody waits for an encoder that has given up.
    return bytes;
  });
  for (int frame = 0; frame < recipe.numFrames; ++frame) {
    film.Handle(Message("direct", static_cast<float>(frame) / kFramesPerSecond), true);
    RunToNextPicture(app);
    isTaken.acquire();
    picture = ReadScreen();
    isPainted.release();
  }
  TheWiiSynth->GetMixer().SetPump({});
  return movie.get();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) {
    std::fputs("usage: mkfilm SCRIPT MOVIE [OPTION_OF_THE_GAME]...\n", stderr);
    return EXIT_FAILURE;
  }
  platform::Clock::SetStepped(true);
  App app({.arguments = {argv + 3, argv + argc}, .useDevices = false});
  std::vector<std::unique_ptr<VirtualPad>> band;
  for (const char* controller : {"wii_roguitar", "wii_roguitar", "wii_rodrums", "wii_remote"}) {
    band.push_back(std::make_unique<VirtualPad>(controller));
  }

  if (const DataArrayPtr commands = DataReadFile(argv[1])) commands->ExecuteScript(0, nullptr);
  auto* film = ObjectDir::sMainDir->Find<Vtn::Object>("film", true);
  if (!film) return EXIT_FAILURE;
  Prepare(app, *film);
  const std::optional<std::vector<uint8_t>> movie = Film(app, *film);
  return movie && platform::WriteWholeFile(argv[2], *movie) ? EXIT_SUCCESS : EXIT_FAILURE;
}
