#pragma once

#include <vector>

#include "engine/system/String.h"

/// The service's short form for news and rankings: fields parted by "|", of which the first tells
/// the kind. Empty fields do not count, and a field that is missing reads as empty or 0.
class CodedText {
 public:
  /// Whatever lies beyond is ignored.
  static constexpr size_t kMaxLength = 255;

  /// The fields of a text of any length, each cut to kMaxLength.
  static std::vector<String> Split(std::string_view text);

  explicit CodedText(std::string_view text) : mFields(Split(text.substr(0, kMaxLength))) {}

  /// 0 for a text without fields.
  char Kind() const { return mFields.empty() ? '\0' : mFields.front().front(); }
  String Field(size_t index) const { return index < mFields.size() ? mFields[index] : String(); }
  int Number(size_t index) const;

 private:
  std::vector<String> mFields;
};
