#pragma once

#include "engine/rnd/texture/RndTexRenderer.h"

/// The texture renderer of the back end, which always starts out drawing before the frame.
class WiiTexRenderer : public RndTexRenderer {
 public:
  void Load(BinStream& in) override {
    RndTexRenderer::Load(in);
    if (OutputTexture()) SetDrawPreClear(true);
  }
};
