#pragma once

#include <utility>

#include "engine/obj/Object.h"
#include "engine/os/System.h"
#include "engine/os/input/Joypad.h"
#include "support/EngineTest.h"

using Lines = std::vector<String>;

/// Notes each message as its name and its integer arguments: "button_down 0 6 1 0".
class Listener : public Vtn::Object {
 public:
  DataNode Handle(DataArray* msg, bool) override {
    String& line = mLines.emplace_back(msg->Sym(1).View());
    for (const DataNode& node : msg->Nodes(2)) {
      if (node.Type() == kDataInt) line += MakeString(" %d", node.Int());
    }
    if (onMessage) onMessage(msg);
    return 0;
  }

  /// Runs a frame, and gives all that has been heard since the last call.
  Lines Poll() {
    SystemPoll();
    return std::exchange(mLines, {});
  }

  std::function<void(DataArray*)> onMessage;

 private:
  Lines mLines;
};

/// The foundation with the game's own joypad configuration, and a listener to the pads.
class InputTest : public EngineTest {
 protected:
  InputTest()
      : EngineTest("#include \"" DUVI_CONFIG_DIR
                   "/joypad_names.dta\"\n"
                   "(joypad\n#include \"" DUVI_CONFIG_DIR "/joypad.dta\"\n)") {
    JoypadSubscribe(&mHeard);
  }

  Listener mHeard;
};
