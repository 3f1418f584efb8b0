#pragma once

#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/rnd/text/RndText.h"

/// Breaks a string into lines for a text. Each line has a cost, for being too long or too short or
/// for ending in a hyphen, and a paragraph takes the breaks whose costs add up to the least. Made
/// for one use.
class RndText::LineBreaker {
 public:
  /// The sum of the widths from `first` to `end`, without trailing spaces.
  static float SegmentLength(int first, int end, std::span<const float> widths,
                             std::string_view text);

  /// `widths` has an entry for each character. All working memory comes from `memory`.
  LineBreaker(const RndText& owner, std::string_view text, std::span<const float> widths,
              std::pmr::memory_resource& memory);

  /// Appends the lines, at least one, and leaves their placing to the caller.
  void Break(const Style& style, std::vector<Line>& lines);

 private:
  enum class Kind : uint8_t { kBetweenWords, kHyphen, kParagraph };

  /// A place where a line may start, and the cheapest way to get there.
  struct WrapPoint {
    int position = 0;
    Kind kind = Kind::kParagraph;
    Style style;
    bool restFillsLine = false;  ///< What follows is at least as long as the wrap width.
    int64_t cost = 0;
    int predecessor = -1;
    float width = 0;  ///< Of the line from the predecessor.
  };

  void FindWrapPoints(Style style);
  /// How a line may break after a character, if it may.
  std::optional<Kind> CanBreak(int index) const;
  /// `end` is where the line before it stops.
  void AddWrapPoint(int end, Kind kind, const Style& style);
  void Append(WrapPoint point);
  int LineCost(int from, int end, float width, Kind kind) const;
  int SlackCost(const WrapPoint& from, int end, float width, Kind kind) const;
  Line LineBefore(const WrapPoint& point) const;

  const RndText& mOwner;
  std::string_view mText;
  std::span<const float> mWidths;
  std::vector<int> mHyphenations;
  std::pmr::vector<WrapPoint> mWrapPoints;
};
