#pragma once

#include "engine/obj/Message.h"
#include "engine/os/input/JoypadData.h"

class User;

/// What the two button messages carry: (user number, user, button, action, pad).
class ButtonMsg : public Message {
 public:
  explicit ButtonMsg(DataArray* msg) : Message(msg) {}

  /// -1, and no user, when nobody holds the pad.
  int UserNum() const { return Data()->Int(2); }
  User* GetUser() const;
  JoypadButton Button() const { return static_cast<JoypadButton>(Data()->Int(4)); }
  JoypadAction Action() const { return static_cast<JoypadAction>(Data()->Int(5)); }
  int PadNum() const { return Data()->Int(6); }

  // These change this copy alone, not the message that other receivers see.
  void SetAction(JoypadAction action);
  void SetUserAndNumFromPadNum(int pad);

 protected:
  ButtonMsg(Symbol type, int userNum, JoypadButton button, JoypadAction action, int pad);
};

struct ButtonDownMsg : ButtonMsg {
  static constexpr char kType[] = "button_down";
  explicit ButtonDownMsg(DataArray* msg) : ButtonMsg(msg) {}
  ButtonDownMsg(int userNum, JoypadButton button, JoypadAction action, int pad)
      : ButtonMsg(kType, userNum, button, action, pad) {}
};

struct ButtonUpMsg : ButtonMsg {
  static constexpr char kType[] = "button_up";
  explicit ButtonUpMsg(DataArray* msg) : ButtonMsg(msg) {}
  ButtonUpMsg(int userNum, JoypadButton button, JoypadAction action, int pad)
      : ButtonMsg(kType, userNum, button, action, pad) {}
};

/// A controller was plugged in or pulled out.
struct JoypadConnectionMsg : Message {
  static constexpr char kType[] = "joypad_connect";
  using Message::Message;
  JoypadConnectionMsg(int userNum, bool connected, int pad)
      : Message(kType, userNum, connected, pad) {}

  int UserNum() const { return Data()->Int(2); }
  bool Connected() const { return Data()->Bool(3); }
  int PadNum() const { return Data()->Int(4); }
};

/// A user has another pad, or none.
struct JoypadReassignMsg : Message {
  static constexpr char kType[] = "joypad_reassign";
  using Message::Message;
  JoypadReassignMsg(int userNum, int pad) : Message(kType, userNum, pad) {}

  int UserNum() const { return Data()->Int(2); }
  int PadNum() const { return Data()->Int(3); }
};

/// A Latin-1 character that the keyboard has written, or Enter, Tab, Backspace or Escape.
struct KeyboardKeyMsg : Message {
  static constexpr char kType[] = "key";
  using Message::Message;
  KeyboardKeyMsg(int key, bool shift, bool ctrl, bool alt)
      : Message(kType, key, shift, ctrl, alt) {}

  int Key() const { return Data()->Int(2); }
};
