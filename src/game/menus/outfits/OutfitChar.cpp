#include "game/menus/outfits/OutfitChar.h"

#include "engine/obj/MessageTable.h"
#include "engine/system/Debug.h"

DataNode OutfitChar::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OutfitChar> kMessages{
      {"select_cam", &OutfitChar::SelectCam},
      {"select_next_cam", &OutfitChar::SelectNextCam},
      {"has_multiple_cameras", &OutfitChar::HasMultipleCameras},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void OutfitChar::SelectCam(std::string_view base) {
  if (IsUp() && !mShots.Select(base)) Warn("Couldn't find %s", base);
}

void OutfitChar::SelectNextCam() {
  if (IsUp() && !mShots.SelectNext()) Warn("Couldn't find %s", mShots.Base());
}
