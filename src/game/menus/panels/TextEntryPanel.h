#pragma once

#include "engine/ui/UIPanel.h"

/// Holds a line of text that the player types, or spells out with a controller. Its script passes
/// the keys and buttons on to it and shows the text.
class TextEntryPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("TextEntryPanel")

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Offers a text, which the first key typed replaces.
  void Offer(std::string_view text, int maxLength);
  /// Without the spaces at its ends.
  String Text() const;

  // These return whether the text has changed.

  /// Takes a Latin-1 character; what cannot be printed is refused.
  bool Type(int character);
  bool Erase();
  /// Adds a letter for Turn to work on.
  bool AddLetter();
  /// Moves the last character that many places through the alphabet, the digits and the space.
  bool Turn(int steps);

 private:
  bool Append(char character);

  String mText;
  int mMaxLength = 0;
  bool mIsOffer = false;
};
