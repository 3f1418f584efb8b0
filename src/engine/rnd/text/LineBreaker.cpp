#include "engine/rnd/text/LineBreaker.h"

#include <algorithm>
#include <numeric>

#include "engine/rnd/text/RndFont.h"

namespace {

constexpr int kLineCost = 10;
constexpr int kOverflowCost = 2010;
constexpr int kHyphenCost = 3;
constexpr int kSecondHyphenCost = 8;
constexpr int kFirstLineHyphenCost = 4;

/// A paragraph's last line of so few characters is left stranded.
constexpr int kStrandedLength = 4;
constexpr int kStrandedCost = 50;

// Fractions of the wrap width.
constexpr float kFullLine = 0.95f;
constexpr float kShortLine = 0.7f;

/// What a line pays for the room that it leaves.
struct SlackPrice {
  float whenEmpty = 0;
  int extraWhenShort = 0;

  int For(float width, float wrapWidth) const {
    return TruncateToInt(whenEmpty * (1 - width / wrapWidth)) +
           (width < kShortLine * wrapWidth ? extraWhenShort : 0);
  }
};
constexpr SlackPrice kInnerLinePrice{60, 200};
constexpr SlackPrice kBalancedLastLinePrice{30, 100};

bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\n'; }

}  // namespace

float RndText::LineBreaker::SegmentLength(int first, int end, std::span<const float> widths,
                                          std::string_view text) {
  while (end > first && text[end - 1] == ' ') --end;
  return std::accumulate(widths.begin() + first, widths.begin() + end, 0.0f);
}

RndText::LineBreaker::LineBreaker(const RndText& owner, std::string_view text,
                                  std::span<const float> widths, std::pmr::memory_resource& memory)
    : mOwner(owner), mText(text), mWidths(widths), mWrapPoints(&memory) {
  if (owner.mAutoHyphenation) mHyphenations = Hyphenate(text, owner.mHyphenationLimits);
  mWrapPoints.reserve(text.size() + 1);
}

void RndText::LineBreaker::Break(const Style& style, std::vector<Line>& lines) {
  FindWrapPoints(style);
  const auto first = std::ssize(lines);
  for (int at = mWrapPoints.size() - 1; at > 0; at = mWrapPoints[at].predecessor) {
    lines.push_back(LineBefore(mWrapPoints[at]));
  }
  std::reverse(lines.begin() + first, lines.end());
}

void RndText::LineBreaker::FindWrapPoints(Style style) {
  const int length = mText.size();
  const float baseSize = style.size;
  Append({.style = style});
  // Lags one character behind the style, so that a line may break just before a no-break span.
  bool mayBreak = style.breakAllowed;
  int previous = -1;
  for (int i = 0;; ++i) {
    while (i < length && mOwner.StartsTag(mText[i])) {
      i += mOwner.ParseMarkup(mText.substr(i), style, baseSize);
      mayBreak |= style.breakAllowed;
    }
    if (i == length || mText[i] == '\n') {
      AddWrapPoint(i, Kind::kParagraph, style);
      if (i + 1 >= length) return;
      previous = -1;
      continue;
    }
    if (const auto kind = CanBreak(previous); kind && mayBreak) AddWrapPoint(i, *kind, style);
    mayBreak &= style.breakAllowed;
    previous = i;
  }
}

std::optional<RndText::LineBreaker::Kind> RndText::LineBreaker::CanBreak(int index) const {
  if (index < 0) return std::nullopt;
  if (IsBlank(mText[index])) return Kind::kBetweenWords;
  if (mText[index] == '-' && mOwner.mAutoHyphenation) {
    const auto inWord = [](char c) { return !IsBlank(c) && c != '>'; };
    if (index < 2 || !std::ranges::all_of(mText.substr(index - 2, 2), inWord)) return std::nullopt;
    return Kind::kBetweenWords;
  }
  if (std::ranges::binary_search(mHyphenations, index)) return Kind::kHyphen;
  return std::nullopt;
}

void RndText::LineBreaker::AddWrapPoint(int end, Kind kind, const Style& style) {
  const bool endsParagraph = kind == Kind::kParagraph;
  const bool atLineFeed = endsParagraph && end < std::ssize(mText);
  const float hyphenWidth = kind == Kind::kHyphen ? mOwner.Font()->CharWidth('-') : 0;
  WrapPoint point{.position = end + atLineFeed, .kind = kind, .style = style, .cost = INT64_MAX};

  const int last = mWrapPoints.size() - 1;
  for (int from = last;; --from) {
    const WrapPoint& start = mWrapPoints[from];
    const float width = SegmentLength(start.position, end, mWidths, mText) + hyphenWidth;
    const int64_t cost = start.cost + LineCost(from, end, width, kind);
    // A tie goes to the longer line, except at the end of a paragraph.
    if (cost < point.cost || (cost == point.cost && !endsParagraph)) {
      point.cost = cost;
      point.predecessor = from;
      point.width = width;
    }
    if (start.kind == Kind::kParagraph || (width > mOwner.WrapWidth() && from != last)) break;
  }
  Append(point);
}

void RndText::LineBreaker::Append(WrapPoint point) {
  point.restFillsLine =
      SegmentLength(point.position, mText.size(), mWidths, mText) >= mOwner.WrapWidth();
  mWrapPoints.push_back(point);
}

int RndText::LineBreaker::LineCost(int from, int end, float width, Kind kind) const {
  const WrapPoint& start = mWrapPoints[from];
  // A line with no break inside it cannot help overflowing.
  const int overflowCost = &start == &mWrapPoints.back() ? kLineCost : kOverflowCost;
  int cost = width > mOwner.WrapWidth() ? overflowCost : SlackCost(start, end, width, kind);
  if (kind == Kind::kHyphen) {
    cost += kHyphenCost;
    if (start.kind == Kind::kHyphen) cost += kSecondHyphenCost;
    if (from == 0) cost += kFirstLineHyphenCost;
  }
  return cost;
}

int RndText::LineBreaker::SlackCost(const WrapPoint& from, int end, float width, Kind kind) const {
  const float wrapWidth = mOwner.WrapWidth();
  if (kind != Kind::kParagraph) {
    const bool leavesRoom = from.restFillsLine && width < kFullLine * wrapWidth;
    return leavesRoom ? kInnerLinePrice.For(width, wrapWidth) : kLineCost;
  }
  if (mOwner.GetAlignment() & kMiddle) {
    return from.restFillsLine ? kBalancedLastLinePrice.For(width, wrapWidth) : kLineCost;
  }
  return end - from.position <= kStrandedLength ? kStrandedCost : kLineCost;
}

RndText::Line RndText::LineBreaker::LineBefore(const WrapPoint& point) const {
  const WrapPoint& start = mWrapPoints[point.predecessor];
  Line line{
      .style = start.style, .start = start.position, .end = point.position, .width = point.width};
  while (line.end > line.start && IsBlank(mText[line.end - 1])) --line.end;
  line.style.hyphen = point.kind == Kind::kHyphen;
  return line;
}
