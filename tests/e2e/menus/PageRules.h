#pragma once

#include "engine/system/String.h"

/// What is wrong with the page that this process's game shows, such as a panel that is held by
/// nobody or a row with an old text. Nothing if all is well, or while a screen is changing.
String FaultOfPage();
