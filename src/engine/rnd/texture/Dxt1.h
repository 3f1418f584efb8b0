#pragma once

// Block compression, and the tinting of two-colour patterns. A DXT1 block is 8 bytes for one tile:
// two big-endian 5-6-5 colours, then for each row a byte of 2-bit choices, the leftmost on top.

#include <cstdint>

#include "engine/math/Color.h"
#include "engine/rnd/texture/Rgba.h"

class RndBitmap;

inline constexpr int kDxt1BlockBytes = 8;

/// With `allowTransparent`, a block whose first colour is not the greater has three colours and a
/// transparent choice.
PixelTile DecompressTileDXT1(const uint8_t* block, bool allowTransparent);

/// Fits each tile of `source` between its darkest and brightest colours, ignoring alpha.
/// `compressed` is tiled DXT1 of the same size, whose sides are multiples of 8.
void FastDXT1Compress(const RndBitmap& source, RndBitmap& compressed);

/// Multiplies `source` by a tint that goes from `a` to `b` with its alpha, and writes the opaque
/// result to `result`, which is as large. Where `mask` is white there is no tint; it may be of any
/// size, or empty.
void CompositeTwoColor(const RndBitmap& source, const RndBitmap& mask, const Vtn::Color& a,
                       const Vtn::Color& b, RndBitmap& result);
