#include "game/menus/panels/TextEntryPanel.h"

#include "engine/obj/MessageTable.h"

namespace {

constexpr std::string_view kWheel = "abcdefghijklmnopqrstuvwxyz 0123456789!&'-.";
constexpr int kCaseDistance = 'a' - 'A';

bool IsPrintable(int c) { return (c >= ' ' && c <= '~') || (c > 0xa0 && c <= 0xff); }
char Capital(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - kCaseDistance) : c; }
char Small(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + kCaseDistance) : c; }

}  // namespace

DataNode TextEntryPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TextEntryPanel> kMessages{
      {"offer", &TextEntryPanel::Offer},          {"text", &TextEntryPanel::Text},
      {"raw_text", &TextEntryPanel::mText},       {"is_offer", &TextEntryPanel::mIsOffer},
      {"type_char", &TextEntryPanel::Type},       {"erase", &TextEntryPanel::Erase},
      {"add_letter", &TextEntryPanel::AddLetter}, {"turn", &TextEntryPanel::Turn},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void TextEntryPanel::Offer(std::string_view text, int maxLength) {
  mText = text.substr(0, maxLength);
  mMaxLength = maxLength;
  mIsOffer = true;
}

String TextEntryPanel::Text() const {
  const size_t first = mText.find_first_not_of(' ');
  if (first == String::npos) return {};
  return mText.substr(first, mText.find_last_not_of(' ') + 1 - first);
}

bool TextEntryPanel::Type(int character) {
  if (!IsPrintable(character)) return false;
  if (mIsOffer) mText.clear();
  return Append(static_cast<char>(character));
}

bool TextEntryPanel::Append(char character) {
  mIsOffer = false;
  if (std::ssize(mText) >= mMaxLength) return false;
  mText += character;
  return true;
}

bool TextEntryPanel::Erase() {
  mIsOffer = false;
  if (mText.empty()) return false;
  mText.pop_back();
  return true;
}

bool TextEntryPanel::AddLetter() { return Append(kWheel.front()) && Turn(0); }

bool TextEntryPanel::Turn(int steps) {
  if (mText.empty()) return AddLetter();
  mIsOffer = false;
  const int size = static_cast<int>(kWheel.size());
  const size_t place = kWheel.find(Small(mText.back()));
  const int from = place == kWheel.npos ? 0 : static_cast<int>(place);
  const char turned = kWheel[(from + size + steps % size) % size];
  const bool beginsWord = mText.size() == 1 || mText[mText.size() - 2] == ' ';
  mText.back() = beginsWord ? Capital(turned) : turned;
  return true;
}
