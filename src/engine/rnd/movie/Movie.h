#pragma once

#include <memory>
#include <string_view>

#include "engine/math/Rect.h"
#include "engine/math/Vector.h"

namespace platform {
class Mixer;
}

/// Plays a movie file over the screen or into a texture. A movie panel or a movie texture owns it,
/// and may begin one movie after another.
class Movie {
 public:
  static constexpr int kMaxWidth = 1024;

  /// What decides where the picture goes.
  struct Framing {
    bool fillWidth = false;   ///< Fits the screen's width instead of its height.
    bool anamorphic = false;  ///< The movie holds a 16:9 picture, squeezed.
    bool widescreen = false;
  };

  /// Movies sound through `mixer` until Terminate; without one they are silent.
  static void Init(platform::Mixer* mixer) { sMixer = mixer; }
  static void Terminate() { sMixer = nullptr; }

  /// Where on a screen a movie is shown, in the screen's pixels.
  static Vtn::Rect PictureRect(const Vector2& movie, const Vector2& screen, const Framing& framing);

  Movie();
  ~Movie();

  /// Ends what is playing and starts `file`, given from the top of the disc. With `preload` it is
  /// first read whole, in the background. A movie that cannot be played is reported, and makes
  /// Begin or Poll return false.
  bool Begin(std::string_view file, bool soundOff, bool loop, bool preload, bool fillWidth);
  /// For the next Begin.
  void SetAnamorphic(bool anamorphic) { mAnamorphic = anamorphic; }
  /// For the next Begin, in decibels.
  void SetVolume(float volume) { mVolume = volume; }
  /// False while a preload is reading.
  bool Ready() const;
  bool IsOpen() const;
  /// Returns whether the movie goes on. When it does not, the caller calls End.
  bool Poll();
  /// Ends the world and draws the picture over it.
  void Draw();
  /// Draws a logical pixel for each of the movie's, at the top left.
  void DrawNativeRes();
  void End();

 private:
  class Impl;

  static inline platform::Mixer* sMixer = nullptr;

  /// Exists from Begin to End.
  std::unique_ptr<Impl> mImpl;
  bool mAnamorphic = false;
  float mVolume = 0;
};
