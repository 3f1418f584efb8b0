#include "game/menus/battles/news/DaziNewsItem.h"

#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "game/menus/battles/rules/DaziTexts.h"

namespace {

constexpr char kInvalid[] = "invalid news item";

enum Kind : char { kOver = 'a', kPassedByFriends = 'b', kPassedOverall = 'c', kNew = 'd' };
enum Field : size_t { kName = 1, kFirst, kSecond, kThird };

}  // namespace

String DaziNewsItem::GetHeadline() const {
  const String name = mText.Field(kName);
  const int count = mText.Number(kFirst);
  const auto passed = [&](Symbol singular, Symbol plural) {
    return MakeString(Localize(count == 1 ? singular : plural), count, name);
  };
  switch (mText.Kind()) {
    case kOver:
      return MakeString(Localize("dazi_news_over_headline"), name);
    case kPassedByFriends:
      return passed("dazi_news_passed_headline_singular", "dazi_news_passed_headline");
    case kPassedOverall:
      return passed("dazi_news_overall_headline_singular", "dazi_news_overall_headline");
    case kNew:
      return MakeString(Localize("dazi_news_new_headline"), name);
    default:
      return kInvalid;
  }
}

String DaziNewsItem::GetBody() const {
  const int first = mText.Number(kFirst);
  const String second = LocalizeOrdinal(mText.Number(kSecond));
  const String timeLeft = SecondsToTimeString(mText.Number(kThird));
  switch (mText.Kind()) {
    case kOver:
      return MakeString(Localize("dazi_news_over_text"), LocalizeOrdinal(first), second);
    case kPassedByFriends:
      return MakeString(Localize("dazi_news_passed_text"), second, timeLeft);
    case kPassedOverall:
      return MakeString(Localize("dazi_news_overall_text"), second, timeLeft);
    case kNew:
      if (first == 0) return Localize("dazi_news_new_text_none");
      return MakeString(Localize(first == 1 ? "dazi_news_new_text_singular" : "dazi_news_new_text"),
                        std::to_string(first));
    default:
      return kInvalid;
  }
}
