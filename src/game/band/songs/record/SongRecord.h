#pragma once

#include "engine/system/data/DataArray.h"
#include "game/band/songs/ContentMgr.h"

/// Makes the catalogue's own copy of one element of a file "songs.dta": completed from the
/// configuration's "missing_song_data", and with paths that lead into `folder`. Gives null unless
/// every key that the catalogue reads can be read. The reason goes to `fault`, or else to the debug
/// channel.
DataArrayPtr AdmitSongRecord(const DataNode& element, const DataArray* file,
                             std::string_view folder, ContentLocT location,
                             String* fault = nullptr);

/// False when the song's chart has no gems there for the part. Null stands for an unknown song.
bool SongHasDifficulty(const DataArray* record, Symbol part, Symbol difficulty);
