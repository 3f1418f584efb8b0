#include "game/menus/panels/JukeboxPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/system/Locale.h"
#include "engine/system/data/DataFunc.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/widgets/PlayerDiffIcon.h"
#include "game/play/player/Player.h"

JukeboxDuviProvider* TheJukeboxDuviProvider = nullptr;

namespace {

const Profile* LeaderProfile() {
  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  return leader ? TheProfileMgr->GetSaveData(leader) : nullptr;
}

/// Null for the row of the random band.
const DuviData* BandOfRow(int data) {
  const Profile* profile = LeaderProfile();
  return profile ? profile->GetDuvi(data - 1) : nullptr;
}

}  // namespace

JukeboxDuviProvider::JukeboxDuviProvider() {
  TheJukeboxDuviProvider = this;
  DataRegisterFunc("get_jukebox_duvi_provider",
                   [](DataArray*) { return DataNode(TheJukeboxDuviProvider); });
}

JukeboxDuviProvider::~JukeboxDuviProvider() { TheJukeboxDuviProvider = nullptr; }

DataNode JukeboxDuviProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<JukeboxDuviProvider> kMessages{
      {"get_duvi_name", &JukeboxDuviProvider::GetDuviName},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

int JukeboxDuviProvider::NumData() const {
  const Profile* profile = LeaderProfile();
  return 1 + (profile ? profile->NumBands() : 0);
}

String JukeboxDuviProvider::Text(int, int data, Symbol slot) const {
  if (slot != "name") return {};
  return data == 0 ? Localize("jukebox_random_duvi") : GetDuviName(data);
}

String JukeboxDuviProvider::GetDuviName(int data) const {
  const DuviData* band = BandOfRow(data);
  return band ? band->DuviName() : String();
}

void JukeboxDuviProvider::Custom(int, int data, Symbol, Vtn::Object* object) const {
  auto* icon = dynamic_cast<PlayerDiffIcon*>(object);
  if (!icon) return;
  const DuviData* band = BandOfRow(data);
  // A new band has no members, and nothing yet that it finds hard.
  icon->SetShowing(band && band->RosterSize() > 0);
  if (band) icon->SetNumPlayersDiff(band->RosterSize(), band->DifficultyRating());
}

DataNode JukeboxPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<JukeboxPanel> kMessages{
      {"set_duvi", [](JukeboxPanel&, int row) { TheGameConfig->SetJukeboxBand(row); }},
      {"get_duvi", [](JukeboxPanel&) { return TheGameConfig->JukeboxBand(); }},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void JukeboxPanel::Enter() {
  UIPanel::Enter();
  SetAutoplay(true);
}

void JukeboxPanel::Exit() {
  UIPanel::Exit();
  SetAutoplay(false);
}

void JukeboxPanel::SetAutoplay(bool autoplay) {
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    if (Player* player = user->GetPlayer()) player->SetAutoplay(autoplay);
  }
}
