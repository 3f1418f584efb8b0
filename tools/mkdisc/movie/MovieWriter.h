#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/rnd/texture/Rgba.h"
#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

struct MovieRecipe {
  int width = 0;
  int height = 0;
  int numFrames = 0;
  int framesPerSecond = 30;
  int quality = 48;  ///< From 0 to 63.
  bool grey = false;
  /// Paints a frame, in rows from the top, over the one before. Alpha is ignored.
  std::function<void(int frame, std::span<Rgba> pixels)> paint;
  /// Each channel becomes a track, and may grow until the last frame is painted. With none the
  /// movie is silent.
  AudioClip sound;
};

/// The bytes of a movie file: Ogg Theora with Vorbis. Nothing when the encoders refuse the recipe.
std::optional<std::vector<uint8_t>> EncodeMovie(const MovieRecipe& recipe);

/// The bytes of a silent video for a texture, whose sides must be multiples of 16: large, but a
/// frame costs next to nothing to show. It always has 30 frames a second.
std::vector<uint8_t> EncodeTextureVideo(const MovieRecipe& recipe);

}  // namespace mkdisc
