#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/math/Color.h"
#include "engine/system/String.h"
#include "engine/system/Symbol.h"
#include "engine/system/TextStream.h"

/// A named panel of debug text that scrolls as it is printed to. The configuration declares the
/// overlays, and they live from the renderer's Init to its Terminate.
class RndOverlay : public TextStream {
 public:
  /// Refreshes an overlay on each frame that shows it.
  class Callback {
   public:
    virtual ~Callback() = default;
    /// Prints to `overlay`, or draws from `y` down, and gives the position below what it drew.
    /// Positions are fractions of the screen's height.
    virtual float UpdateOverlay(RndOverlay*, float y) { return y; }
  };

  static void Init();
  static void Terminate();
  /// Null when the configuration declares no such overlay.
  static RndOverlay* Find(Symbol name);
  /// Likewise, but a missing one is reported.
  static RndOverlay* FindOrWarn(Symbol name);
  /// Draws the showing overlays one below the other.
  static void DrawAll();

  /// From `(NAME (lines N) (showing BOOL) (color R G B A))`.
  explicit RndOverlay(const DataArray* config);

  void Print(std::string_view text) override;
  void Clear();
  const std::vector<String>& Lines() const { return mLines; }

  bool Showing() const { return mShowing; }
  void SetShowing(bool showing) { mShowing = showing; }
  /// Hides the overlay after a while.
  void SetTimeout(float seconds);
  void SetCallback(Callback* callback) { mCallback = callback; }

 private:
  float Draw(float y);

  static std::vector<std::unique_ptr<RndOverlay>> sOverlays;

  Symbol mName;
  bool mShowing = false;
  std::vector<String> mLines;
  /// One past the last line when the next character must scroll.
  size_t mCurrentLine = 0;
  Vtn::Color mColor{0, 0, 0, 0.2f};
  Callback* mCallback = nullptr;
  std::optional<int64_t> mHideAtMs;
};
