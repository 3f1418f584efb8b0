#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/rnd/texture/RndMat.h"

class WiiTex;

/// Turns materials into the device's settings, and remembers whose settings the device holds.
class WiiMat {
 public:
  static void Init();
  static void Terminate();

  /// Does nothing when the device already holds `mat` as it is now. A `gloss` that CanJoin allows
  /// is drawn with it.
  static void Select(RndMat& mat, RndMat* gloss = nullptr);
  /// Likewise, with the simpler shading of particles.
  static void SelectParticles(RndMat& mat);
  /// Whatever changes the device's settings in another way calls this.
  static void Forget() { sCurrent.reset(); }

  /// Selects `mat` and each of its further passes in turn, or two at once where it can, and calls
  /// `draw` for each that shows.
  template <class Draw>
  static void ForEachPass(RndMat& mat, const Draw& draw) {
    for (RndMat* pass = &mat; pass;) {
      RndMat* next = PassAfter(mat, *pass);
      RndMat* gloss = next && CanJoin(*pass, *next) ? next : nullptr;
      if (sDrawAll || !LeavesNoTrace(*pass)) {
        Select(*pass, gloss);
        draw();
      }
      pass = gloss ? PassAfter(mat, *gloss) : next;
    }
  }

  /// While set, every material writes alpha.
  static void SetOverrideAlphaWrite(bool write);
  /// While set, materials that are fully transparent at present are drawn all the same.
  static void SetDrawAll(bool all) { sDrawAll = all; }

 private:
  struct Selection {
    uint64_t serial = 0;
    uint64_t glossSerial = 0;
    bool particles = false;

    bool operator==(const Selection&) const = default;
  };

  /// Whether it is so transparent that drawing with it changes nothing, as lights that are off are.
  static bool LeavesNoTrace(const RndMat& mat);
  /// Whether `gloss` only adds light to the very pixels that `mat` draws before it, at the same
  /// place of its texture.
  static bool CanJoin(const RndMat& mat, const RndMat& gloss);
  /// False when there is nothing to load.
  static bool BeginSelection(RndMat& mat, RndMat* gloss, bool particles);
  /// Null at the end of the chain, or where it would come round to a pass already drawn.
  static RndMat* PassAfter(RndMat& first, RndMat& pass);

  static inline std::optional<Selection> sCurrent;
  static inline bool sOverrideAlphaWrite = false;
  static inline bool sDrawAll = false;
  /// Its green runs from opaque to clear over an environment's fade.
  static std::unique_ptr<WiiTex> sGradientTex;
};
