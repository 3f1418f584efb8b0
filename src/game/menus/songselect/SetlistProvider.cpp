#include "game/menus/songselect/SetlistProvider.h"

#include "engine/system/Locale.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"

namespace {

String SlotTitle(int index) {
  const MetaPerformer& performer = *MetaPerformer::Current();
  const Symbol song = performer.SongAt(index);
  if (song == MetaPerformer::kOpenSlot) {
    return Localize(index == performer.NextAnyIndex() ? "choosing" : "any");
  }
  if (song == MetaPerformer::kRandomSlot) return Localize("tour_random_song");
  return TheSongMgr->SongName(song);
}

}  // namespace

int SetlistProvider::NumData() const { return MetaPerformer::Current()->NumSongs(); }

Symbol SetlistProvider::DataSymbol(int data) const {
  return MetaPerformer::Current()->SongAt(data);
}

String SetlistProvider::Text(int, int data, Symbol slot) const {
  return slot == "song" ? MakeString("%d. %s", data + 1, SlotTitle(data)) : String();
}
