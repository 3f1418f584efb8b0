#pragma once

// Older records of the game's button and label hold settings that are now UILabel's.

#include "engine/os/BinStream.h"
#include "engine/ui/widgets/UILabel.h"

/// Passes over values of four bytes that nothing uses any more.
inline void SkipValues(BinStream& in, int count) { in.Skip(count * sizeof(int32_t)); }

inline UILabel::FitType ReadFitFlag(BinStream& in) {
  return in.Get<bool>() ? UILabel::kFitScale : UILabel::kFitWrap;
}

inline RndText::CapsMode ReadCapsFlag(BinStream& in) {
  return in.Get<bool>() ? RndText::kCapsUpper : RndText::kCapsUnchanged;
}

/// A fit type and its box, which at that time a wrapping label did not have.
inline void ReadFitBox(BinStream& in, UILabel::Settings& settings) {
  in >> settings.fitType >> settings.width >> settings.height;
  if (settings.fitType == UILabel::kFitWrap) settings.width = settings.height = 0;
}
