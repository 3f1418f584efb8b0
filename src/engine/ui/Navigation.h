#pragma once

// What a button press means to a widget that scrolls.

#include "engine/os/input/JoypadData.h"
#include "engine/system/Symbol.h"

struct ButtonDownMsg;

/// -1 for back (up or left), 1 for forward, and 0 for a press that is not along the widget.
int ScrollDirection(const ButtonDownMsg& msg, Symbol controllerType, bool vertical);
/// -1 for a page back, 1 for a page forward, else 0.
int PageDirection(JoypadAction action);
/// Whether it is one of the four directions.
bool IsNavAction(JoypadAction action);
