#include "game/meta/characters/CharData.h"

#include "engine/obj/MessageTable.h"
#include "engine/system/SystemConfig.h"

DataNode CharData::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharData> kMessages{
      {"hometown", &CharData::Hometown},
      {"money", &CharData::Money},
      {"instrument_icon", &CharData::InstrumentIcon},
      {"track_icon", &CharData::TrackIcon},
  };
  return kMessages.Dispatch<CharDesc, Vtn::Object>(*this, msg, warn);
}

Difficulty CharData::TourWinDiff(ControllerType type) const {
  return static_cast<size_t>(type) < mTourWinDiff.size() ? mTourWinDiff[type] : Difficulty{};
}

String CharData::TrackIcon(Symbol track) const {
  const int row = TourWinDiff(TrackTypeToControllerType(SymToTrackType(track))) + 1;
  return SystemConfig("tour", "track_icons")->Array(row)->Find<String>(track);
}
