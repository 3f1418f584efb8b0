#pragma once

// Small services of the front end, most of which are also script functions.

#include <string_view>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/String.h"

/// Registers the script functions, those of CameraChoice.h and Venues.h too, and reads "ui"
/// "latin_to_ascii".
void UtlInit();

String FmtMoney(int amount);

// Alphabetical order. It ignores a leading bracket and, with `skipThe`, a leading "The ".

std::string_view AlphaKeySkip(std::string_view text, bool skipThe);
/// The text that counts, without its accents.
String CalculateAlphaKey(std::string_view text, bool skipThe);
/// -1, 0 or 1. Case is ignored.
int AlphaKeyStrCmp(std::string_view a, std::string_view b, bool skipThe);

// The instrument's character in the symbol font; empty when it has none.

const char* GetFontCharFromTrackType(TrackType type);
const char* GetFontCharFromControllerType(ControllerType type);
const char* GetFontCharFromInstrument(Symbol instrument);
