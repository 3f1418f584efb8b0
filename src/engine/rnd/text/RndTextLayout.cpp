// Markup, measuring and the placing of lines.

#include <algorithm>
#include <array>
#include <charconv>

#include "engine/rnd/text/LineBreaker.h"
#include "engine/rnd/text/RndFont.h"

namespace {

constexpr float kMarkupItalics = 0.1f;
/// Room for the widths and wrap points of 256 characters. Longer texts go on to the heap.
constexpr size_t kScratchBytes = 17 * 1024;

/// Takes `prefix`, in either case, off the front of `text` if it is there.
bool Consume(std::string_view& text, std::string_view prefix) {
  if (CompareNoCase(text.substr(0, prefix.size()), prefix) != 0) return false;
  text.remove_prefix(prefix.size());
  return true;
}

/// A separator, then up to four numbers from 0 to 255. Without a fourth, `alpha` stays.
Vtn::Color ParseColor(std::string_view text, float alpha) {
  std::array<int, 4> values{0, 0, 0, TruncateToInt(alpha * 255.999f)};
  size_t at = 1;
  for (int& value : values) {
    at = text.find_first_not_of(" \t\n+", at);
    if (at == std::string_view::npos) break;
    const auto [end, error] = std::from_chars(&text[at], text.data() + text.size(), value);
    if (error != std::errc()) break;
    at = end - text.data();
  }
  return {values[0] / 255.0f, values[1] / 255.0f, values[2] / 255.0f, values[3] / 255.0f};
}

float WidestOf(std::span<const RndText::Line> lines) {
  float widest = 0;
  for (const RndText::Line& line : lines) widest = std::max(widest, line.width);
  return widest;
}

}  // namespace

size_t RndText::ParseMarkup(std::string_view text, Style& style, float baseSize) const {
  const size_t end = std::min(text.find('>'), text.size());
  std::string_view tag = text.substr(1, end - 1);
  const bool closing = Consume(tag, "/");
  if (Consume(tag, "sup")) {
    style.size = closing ? baseSize : baseSize * sSuperscriptScale;
  } else if (Consume(tag, "it")) {
    style.italics = closing ? 0 : kMarkupItalics;
  } else if (Consume(tag, "color")) {
    style.color = closing ? GetColor() : ParseColor(tag, style.color.a);
  } else if (Consume(tag, "nobreak")) {
    style.breakAllowed = closing && GetStyle().breakAllowed;
  }
  return std::min(end + 1, text.size());
}

int RndText::WrapText(std::string_view text, const Style& style, std::vector<Line>& lines) const {
  const int length = text.size();
  lines.clear();
  if (!mFont || text.empty()) {
    lines.push_back({.style = style, .end = length});
    return 0;
  }

  std::array<std::byte, kScratchBytes> scratch;
  std::pmr::monotonic_buffer_resource memory(scratch.data(), scratch.size());
  std::pmr::vector<float> widths(length, &memory);
  const int numChars = ComputeCharWidths(widths, text, style);
  if (WrapWidth() == 0) {
    const float width = LineBreaker::SegmentLength(0, length, widths, text);
    lines.push_back({.style = style, .end = length, .width = width});
  } else {
    LineBreaker(*this, text, widths, memory).Break(style, lines);
  }
  PlaceLines(lines, style.size);
  return numChars + std::ranges::count_if(lines, &Style::hyphen, &Line::style);
}

int RndText::ComputeCharWidths(std::span<float> widths, std::string_view text, Style style) const {
  int count = 0;
  char previous = 0;
  ForEachChar(text, style, style.size, [&](size_t i) {
    widths[i] = std::max(0.0f, style.size * mFont->CharAdvance(previous, text[i]));
    previous = text[i];
    ++count;
  });
  return count;
}

void RndText::PlaceLines(std::span<Line> lines, float size) const {
  const Alignment alignment = GetAlignment();
  const float lineHeight = size * mFont->CellAspect();
  const float blockHeight = lineHeight * (1 + Leading() * (lines.size() - 1));
  float top = alignment & kMiddle ? blockHeight / 2 : alignment & kBottom ? blockHeight : 0;
  for (Line& line : lines) {
    line.top = top;
    line.left = alignment & kCenter ? -line.width / 2 : alignment & kRight ? -line.width : 0;
    top -= Leading() * lineHeight;
  }
}

float RndText::GetStringWidth(std::string_view text, char next, Style* style) const {
  if (!mFont) return 0;
  Style ownStyle = GetStyle();
  Style& running = style ? *style : ownStyle;
  float width = 0;
  char previous = 0;
  ForEachChar(text, running, running.size, [&](size_t i) {
    width += running.size * mFont->CharAdvance(previous, text[i]);
    previous = text[i];
  });
  return width + running.size * mFont->Kerning(previous, next);
}

void RndText::GetStringDimensions(float& width, float& height, std::vector<Line>& lines,
                                  std::string_view text, float size) const {
  Style style = GetStyle();
  style.size = size;
  WrapText(text, style, lines);
  width = WidestOf(lines);
  height = lines.front().top - lines.back().top;
  if (mFont) height += Leading() * size * mFont->CellAspect();
}

Vector3 RndText::GetCharPos(int index) const {
  if (index > std::ssize(mText)) return {};
  for (const Line& line : mLines) {
    if (index < line.start || index > line.end) continue;
    Style style = line.style;
    const auto before = std::string_view(mText).substr(line.start, index - line.start);
    return {line.left + GetStringWidth(before, mText[index], &style), 0, line.top};
  }
  return {};
}

void RndText::GetVerticalBounds(float& top, float& bottom) const {
  const bool laidOut = mFont && !mLines.empty();
  top = laidOut ? mLines.front().top : 0;
  bottom = laidOut ? mLines.back().top - Leading() * Size() : 0;
}

float RndText::MaxLineWidth() const { return WidestOf(mLines); }
