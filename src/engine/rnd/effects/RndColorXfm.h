#pragma once

#include "engine/math/Color.h"
#include "engine/math/Transform.h"
#include "engine/obj/Object.h"

/// A colour correction: what an artist sets, and the transform that is built from it. A colour, as
/// a row of red, green and blue, becomes `color * colorXfm`. Post-processing settings and
/// environments each hold one.
struct RndColorXfm {
  /// Nothing reads the hue, and the saturation is applied by a pass of its own.
  float hue = 0;
  float saturation = 0;
  // In percent, from -100 to 100.
  float lightness = 0;
  float contrast = 0;
  float brightness = 0;
  // For each channel, the black and white points before and after.
  Vtn::Color levelInLo{0, 0, 0};
  Vtn::Color levelInHi;
  Vtn::Color levelOutLo{0, 0, 0};
  Vtn::Color levelOutHi;

  Transform colorXfm;

  void Reset() { colorXfm = {}; }
  /// Rebuilds the transform. Call it after changing a parameter.
  void AdjustColorXfm();
  /// Whether any parameter differs from its default, as far as an 8-bit channel can tell.
  bool HasEffect() const;

  /// The nine parameters, from "hue" to "out_hi"; its holder offers them as its own.
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// Keeps the stored transform as it is. An unknown revision fails the stream and gives false.
  bool Load(BinStream& in);

 private:
  void AdjustLightness();
  void AdjustContrast();
  void AdjustBrightness();
  void AdjustLevels();
  void Append(const Vector3& scale, const Vector3& offset);
};

/// The parameters part of the way from `a` to `b`, with their transform.
RndColorXfm Interp(const RndColorXfm& a, const RndColorXfm& b, float t);
