#pragma once

/// What decides who stands on stage, beside the participants and the song.
struct CastingRules {
  int randomSeed = 0;    ///< Consoles with the same seed choose the same characters.
  int jukeboxBand = -1;  ///< See GameConfig::JukeboxBand.
  bool world = false;    ///< Whether they are also given their places in the venue.
};

/// Has the character cache load the participants' characters, and others to complete the band.
void CastCharacters(const CastingRules& rules);
