#pragma once

#include "engine/system/data/DataContext.h"

/// Whether characters keep what it takes to change their shape and colours. The screens that dress
/// them set $char.edit_mode.
inline bool CharEditMode() { return DataVariable("char.edit_mode").Bool(); }
