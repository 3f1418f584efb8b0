#pragma once

#include "game/menus/battles/rules/CodedText.h"

/// One line of a band's news about a battle:
///
///     a|BATTLE|RANK|RANK AMONG FRIENDS     it is over
///     b|BATTLE|COUNT|RANK|SECONDS LEFT     friends have passed the band
///     c|BATTLE|COUNT|RANK|SECONDS LEFT     other bands have
///     d|BATTLE|COUNT                       it is new, and so many friends have played
class DaziNewsItem {
 public:
  DaziNewsItem(std::string_view text, std::string_view cover) : mText(text), mCoverArt(cover) {}

  bool IsEmpty() const { return mText.Kind() == '\0'; }
  String GetHeadline() const;
  String GetBody() const;
  const String& CoverArt() const { return mCoverArt; }

 private:
  CodedText mText;
  String mCoverArt;
};
