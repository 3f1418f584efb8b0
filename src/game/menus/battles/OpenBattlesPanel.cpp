#include "game/menus/battles/OpenBattlesPanel.h"

#include "engine/obj/MessageTable.h"
#include "game/band/tour/Tour.h"
#include "game/menus/battles/rules/DaziTexts.h"

DataNode OpenBattlesPanel::Handle(DataArray* msg, bool warn) {
  using Self = OpenBattlesPanel;
  static const MessageTable<Self> kMessages{
      {"cover_path", [](Self&, const String& name) { return CoverArtPath(name); }},
      {"format_score",
       [](Self&, int value, WinMetric metric) { return FormatScore(value, metric); }},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

int OpenBattlesPanel::NumData() const { return TheTour ? TheTour->GetChallenge().NumEvents() : 0; }

String OpenBattlesPanel::Text(int, int data, Symbol slot) const {
  const TourEvent* battle = TheTour ? TheTour->GetChallenge().EventAt(data) : nullptr;
  if (!battle) return {};
  if (slot == "name") return battle->DisplayName();
  return slot == "time_left" ? SecondsToTimeString(static_cast<int>(battle->SecondsLeft()))
                             : kBadData;
}
