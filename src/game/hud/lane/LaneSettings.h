#pragma once

#include <vector>

#include "engine/math/Color.h"
#include "engine/obj/ObjPtr.h"

class RndLine;

/// The colours that a syllable goes through.
struct LyricColors {
  static constexpr Vtn::Color kBlack{0, 0, 0, 1};

  Vtn::Color preview = kBlack;  ///< Only in the static style.
  Vtn::Color normal = kBlack;
  Vtn::Color now = kBlack;
  Vtn::Color past = kBlack;
};

/// How a vocal lane's scene wants its lyrics, tubes and arrow laid out. The scene holds it, and its
/// track reads it.
struct LaneSettings {
  /// The look of one kind of phrase in one style of display.
  struct Look {
    explicit Look(Vtn::Object* owner) : pitchedTube(owner), unpitchedTube(owner) {}

    LyricColors colors;
    ObjPtr<RndLine> pitchedTube;
    ObjPtr<RndLine> unpitchedTube;
  };

  explicit LaneSettings(Vtn::Object* owner)
      : scrolling(owner), scrollingUnison(owner), fixed(owner), fixedUnison(owner) {}

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// Reads the colours and then the tubes.
  void LoadLooks(BinStream& in);

  const Look& LookOf(bool isScrolling, bool unison) const {
    if (isScrolling) return unison ? scrollingUnison : scrolling;
    return unison ? fixedUnison : fixed;
  }
  /// From a tube's middle to its edge; 0 for a difficulty that has no entry.
  float TubeWidth(int difficulty) const {
    return difficulty < std::ssize(tubeWidths) ? tubeWidths[difficulty] : 0;
  }

  Look scrolling;
  Look scrollingUnison;
  Look fixed;
  Look fixedUnison;

  float previewZ = -0.25f;  ///< The heights of the two rows of lyrics.
  float currentZ = 0.25f;
  int32_t phraseChangeTicks = 200;
  std::vector<float> tubeWidths;
  float unpitchedTubeWidth = 0.2f;
  float minPitchRange = 12;      ///< Semitones over the lane's height.
  float arrowSmoothing = 0.85f;  ///< The share of its way that the arrow has left after a frame.
  float maskScrollRate = 672.5f;
  float sideFadeLength = 1.5f;

  // Only scripts read these.
  int32_t spaceBeforePhraseTicks = 120;
  float nextPhraseAnimationRatio = 0.3f;
  int32_t nextPhraseFadeInTicks = 1920;
  Vtn::Color background = LyricColors::kBlack;
  Vtn::Color spotlightBackground = LyricColors::kBlack;
};
