// How a label's text is made to fit its box, and the checks that tell an author when it does not.

#include <algorithm>

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/DebugShapes.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/ScopedValue.h"
#include "engine/ui/widgets/UILabel.h"

namespace {

constexpr float kShrinkStep = 0.2f;
/// Far larger than the screen. From here down, shrinking ends in reasonable time.
constexpr float kLargestShrunkSize = 1000;
constexpr std::string_view kEllipsis = "...";

constexpr float kTolerance = 0.0001f;
constexpr float kDefaultMinSize = 1;
/// How much longer than the English a translation may be.
constexpr float kTranslationRoom = 1.3f;

constexpr Vtn::Color kValidColor{1, 1, 0.5f, 1};
constexpr Vtn::Color kInvalidColor{1, 0.2f, 0.2f, 1};
constexpr float kBlinkPhasesPerSecond = 2;

struct Extent {
  float width = 0;
  float height = 0;
  std::vector<RndText::Line> lines;
};

Extent Measure(const RndText& style, std::string_view text, float size) {
  Extent extent;
  style.GetStringDimensions(extent.width, extent.height, extent.lines, text, size);
  return extent;
}

bool HasRoomForTranslation(const Extent& extent, float width, float height) {
  if (extent.lines.empty() || extent.height <= 0) return true;
  const float linesThatFit = std::trunc(height / (extent.height / extent.lines.size()));
  float length = 0;
  for (const RndText::Line& line : extent.lines) length += line.width;
  return kTranslationRoom * length <= linesThatFit * width;
}

/// How much of a box lies before the origin, by the alignment's bits for that axis.
float ShareBeforeOrigin(bool centered, bool atEnd) { return centered ? 0.5f : atEnd ? 1 : 0; }

}  // namespace

void UILabel::FitText(bool* changed) {
  switch (mSettings.fitType) {
    case kFitScale:
      if (std::exchange(*changed, false)) mTextObj->UpdateText(true);
      return ScaleToBox();
    case kFitShrink:
      return ShrinkToBox(changed);
    case kFitTruncate:
      return Truncate(changed);
    default:
      return;
  }
}

void UILabel::ScaleToBox() {
  const float widest = mTextObj->MaxLineWidth();
  if (widest == 0) return;
  float top = 0;
  float bottom = 0;
  mTextObj->GetVerticalBounds(top, bottom);
  const float extent = std::abs(top - bottom);
  const float tall = extent > 0 && mSettings.height > 0 ? mSettings.height / extent : 1;
  Transform scale;
  scale.m.x.x = mSettings.width / widest;
  scale.m.z.z = tall / mTextObj->Font()->CellAspect();
  mTextObj->SetLocalXfm(scale);
}

void UILabel::ShrinkToBox(bool* changed) {
  const auto overflows = [this](float size) {
    const Extent extent = Measure(*mTextObj, mTextObj->Text(), size);
    return (mSettings.width != 0 && extent.width > mSettings.width) ||
           (mSettings.height != 0 && extent.height > mSettings.height);
  };
  float size = mSettings.textSize;
  while (size > 0 && overflows(size)) size = std::min(size, kLargestShrunkSize) - kShrinkStep;
  mTextObj->SetSize(std::max(size, 0.0f), changed);
}

void UILabel::Truncate(bool* changed) {
  const float size = mSettings.textSize;
  const float width = mSettings.width;
  if (size <= 0 || width <= 0) return;
  String text = mTextObj->Text();
  Extent extent = Measure(*mTextObj, text, size);
  if (extent.width <= width && extent.lines.size() <= 1) return;

  const String& preserved = mSettings.preserveTruncText;
  const size_t tail = mText.ends_with(preserved) ? preserved.size() : 0;
  if (text.size() <= kEllipsis.size() + tail) return;
  size_t kept = text.size() - kEllipsis.size() - tail;
  text.replace(kept, kEllipsis.size(), kEllipsis);
  while (kept > 1) {
    extent = Measure(*mTextObj, text, size);
    if (extent.lines.size() <= 1 && extent.width < width) break;
    text.erase(--kept, 1);
  }
  mTextObj->SetText(text, changed);
}

void UILabel::AdjustHeight(bool useReserved) {
  const RndFont* font = mTextObj->Font();
  if (mSettings.fitType != kFitWrap || !font) return;
  const float lineHeight = Measure(*mTextObj, "", mSettings.textSize).height;
  const int lines = useReserved && mSettings.reserveLines >= 1
                        ? mSettings.reserveLines
                        : static_cast<int>(mTextObj->Lines().size());
  mSettings.height =
      lines * lineHeight + (1 - mSettings.leading) * mSettings.textSize * font->CellAspect();
}

bool UILabel::CheckValid(bool notify) const {
  const char* problem = FindProblem();
  if (problem && notify) Warn("%s: \"%s\" %s", PathName(this), mText, problem);
  return !problem;
}

bool UILabel::Validate() const {
  const ScopedValue verbose(Locale::sVerboseNotify, true);
  return CheckValid(true);
}

const char* UILabel::FindProblem() const {
  const Settings& s = mSettings;
  if (s.fixedLength != 0 && s.fixedLength < std::ssize(mText)) {
    return "is longer than the fixed length";
  }
  if (s.fitType == kFitWrap && s.reserveLines > 0 &&
      s.reserveLines < std::ssize(mTextObj->Lines())) {
    return "takes more lines than are reserved";
  }
  return Locale::sVerboseNotify ? FindAuthoringProblem() : nullptr;
}

const char* UILabel::FindAuthoringProblem() const {
  const Settings& s = mSettings;
  const String& text = mTextObj->Text();
  const float size = mTextObj->Size();
  Extent extent = Measure(*mTextObj, text, size);
  if (s.height > 0 && extent.height - s.height >= kTolerance) return "is taller than its box";
  if (Name().empty()) return nullptr;

  const DataArray* range = TypeDef() ? TypeDef()->FindArray("size_range", false) : nullptr;
  const float minSize = range ? range->Float(1) : kDefaultMinSize;
  if (range && !text.empty()) {
    if (minSize - size >= kTolerance) return "is too small for its type";
    if (size - range->Float(2) >= kTolerance) return "is too large for its type";
  }

  if (SystemLanguage() != "eng" || !s.localize) return nullptr;
  if (s.fitType == kFitShrink) extent = Measure(*mTextObj, text, minSize);
  return HasRoomForTranslation(extent, s.width, s.height) ? nullptr
                                                          : "leaves no room for longer languages";
}

void UILabel::Highlight() {
  const Settings& s = mSettings;
  const float left =
      -s.width * ShareBeforeOrigin(s.alignment & RndText::kCenter, s.alignment & RndText::kRight);
  const float top =
      s.height * ShareBeforeOrigin(s.alignment & RndText::kMiddle, s.alignment & RndText::kBottom);
  const bool blinkOn = static_cast<int>(TheTaskMgr->UISeconds() * kBlinkPhasesPerSecond) % 2 == 0;
  UtilDrawBox(WorldXfm(), {{left, 0, top - s.height}, {left + s.width, 0, top}},
              blinkOn && !CheckValid(false) ? kInvalidColor : kValidColor);
}
