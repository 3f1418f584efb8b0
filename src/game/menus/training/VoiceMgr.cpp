#include "game/menus/training/VoiceMgr.h"

#include <algorithm>

#include "engine/system/MakeString.h"
#include "engine/system/data/DataArray.h"

VoiceMgr::VoiceMgr(const DataArray* config) {
  const DataArray* section = config->FindArray("streaming_vo", false);
  if (!section) return;
  mVolumeDb = section->Find<float>("volume");
  mDir = section->Find<String>("dir");
  AddEvents(section->FindArray("events"));
}

void VoiceMgr::AddEvents(const DataArray* events) {
  for (const DataNode& node : events->Nodes(1)) {
    const DataArrayPtr entry = node.Array(events);
    EventData& event = mEvents.emplace_back();
    event.name = Symbol(entry->Str(0));
    for (int i = 1; i < entry->Size(); ++i) event.files.emplace_back(entry->Str(i));
  }
}

void VoiceMgr::Play(Symbol name) {
  EventData* event = FindEvent(name);
  if (mPlayer.IsPlaying() || !event || event->files.empty()) return;
  mPlayer.PlayFile(MakeString("%s/%s", mDir, event->files[GetNextIndex(*event)]), mVolumeDb, false);
}

VoiceMgr::EventData* VoiceMgr::FindEvent(Symbol name) {
  const auto found = std::ranges::find(mEvents, name, &EventData::name);
  return found == mEvents.end() ? nullptr : &*found;
}

size_t VoiceMgr::GetNextIndex(EventData& event) {
  return std::exchange(event.next, (event.next + 1) % event.files.size());
}
