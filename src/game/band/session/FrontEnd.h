#pragma once

// What the network layer asks of the front end. Messages from other machines can arrive before
// that has started and after it has stopped; it then shows nothing and hears nothing.

#include <string_view>

#include "engine/system/Symbol.h"

class DataArray;
class UIScreen;

namespace front_end {

/// Null when none is showing.
UIScreen* CurrentScreen();
bool IsCurrentScreen(std::string_view name);

/// The modal event that is showing, or the empty symbol.
Symbol CurrentEvent();
inline bool HasEvent() { return !CurrentEvent().Null(); }
void TriggerEvent(Symbol event, DataArray* init = nullptr);
void ClearAcceptedInvite();

/// While busy, the menus take no input.
void SetNetworkBusy(bool busy);
/// Who may use the menus has changed.
void ExportLimitChanged();

}  // namespace front_end
