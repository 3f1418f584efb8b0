#pragma once

#include "mkdisc/song/Recording.h"

class DataArray;

namespace mkdisc {

class Job;

// What a ".song" file says of itself and its tracks. Mistakes fail the job.

/// Takes out what is for this program to say. A record that comes from elsewhere may have it.
void DropOwnKeys(DataArray& record);
/// The game knows a song by its file's name alone, so a second of that name would be dropped.
void CheckName(Job& job);
/// A song that ranks no part is in no list. The private ones need not be.
void CheckRank(Job& job, const DataArray* record);
/// One stem for each name, so several files of one name are mixed. Empty when the job has failed.
std::vector<Stem> ReadStems(Job& job, const DataArray* source);

}  // namespace mkdisc
