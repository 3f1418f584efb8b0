#include "game/menus/bandprofile/DuviProfilePanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/system/Locale.h"
#include "engine/ui/UIComponent.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/battles/rules/DaziTexts.h"
#include "game/menus/overlays/PassiveMessagesPanel.h"
#include "game/menus/shell/DuviUI.h"
#include "game/net/session/NetSession.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

constexpr int kSummaryTabIndex = 0;
constexpr int kBattlesTabIndex = 3;
constexpr uint32_t kMaxBattles = 15;
/// More than any name that the game lets a player give.
constexpr size_t kMaxNoticeNameLength = 64;

}  // namespace

void MemberStatusChangeMsg::Dispatch() {
  auto* panel = ObjectDir::sMainDir->Find<PassiveMessagesPanel>("passive_messages_panel");
  if (!panel) return;
  const char* notice = Localize(promoted ? "passive_message_promoted" : "passive_message_demoted");
  panel->QueueMessage(MakeString(notice, memberName.substr(0, kMaxNoticeNameLength)));
}

DuviProfilePanel::~DuviProfilePanel() { CancelBattleRequest(); }

TourDuviLocal* DuviProfilePanel::OwnBand() const {
  return dynamic_cast<TourDuviLocal*>(mBand.Get());
}

template <auto kSetter, class T>
void DuviProfilePanel::Edit(T value) {
  if (TourDuviLocal* band = OwnBand()) (band->*kSetter)(value);
}

DataNode DuviProfilePanel::Handle(DataArray* msg, bool warn) {
  using Self = DuviProfilePanel;
  static const MessageTable<Self> kMessages{
      {"set_duvi_data", &Self::SetDuviData},
      {"get_duvi_data", &Self::GetDuviData},
      {"displaying_tour_duvi", &Self::DisplayingTourDuvi},
      {"set_duvi_logo", &Self::Edit<&TourDuviLocal::SetDuviLogo, String>},
      {"set_duvi_logo_pos", &Self::Edit<&TourDuviLocal::SetDuviLogoPos, int>},
      {"set_motto", &Self::Edit<&TourDuviLocal::SetMotto, String>},
      {"set_duvi_name", &Self::Edit<&TourDuviLocal::SetDuviName, String>},
      {"can_toggle_member_status", &Self::CanToggleMemberStatus},
      {"toggle_member_status", &Self::ToggleMemberStatus},
      {"set_toggle_candidate", &Self::SetToggleCandidate},
      {"get_lineup_provider", &Self::GetLineupProvider},
      {"get_standin_provider", [](Self& self) { return self.mStandIns.get(); }},
      {"get_standin_char_provider", [](Self& self) { return self.mStandInChars.get(); }},
      {"get_top_songs_provider", &Self::GetTopSongsProvider},
      {"get_battle_history_provider", &Self::GetBattleHistoryProvider},
      {"has_battle_data", &Self::HasBattleData},
      {"has_selectable_battle_data", &Self::HasSelectableBattleData},
      {"request_battle_data", &Self::RequestBattleData},
      {"update_tab_focus", &Self::UpdateTabFocus},
      {"orbhall_op_complete_msg", &Self::OnBattleAnswer},
      // There are no players' cards here.
      {"show_owner_gamercard", [](Self&) {}},
  };
  return kMessages.Dispatch<TabInterfacePanel>(*this, msg, warn);
}

bool DuviProfilePanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviProfilePanel> kProperties{
      {"display_tab", &DuviProfilePanel::mDisplayTab},
      {"first_showing_battle_offset", &DuviProfilePanel::mFirstShowingBattleOffset},
      {"last_battle_id", &DuviProfilePanel::mLastBattleId},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void DuviProfilePanel::Enter() {
  mStandIns = std::make_unique<StandInProvider>();
  mStandInChars = std::make_unique<StandInCharProvider>();
  TabInterfacePanel::Enter();
}

void DuviProfilePanel::Exit() {
  CancelBattleRequest();
  TabInterfacePanel::Exit();
}

void DuviProfilePanel::Poll() {
  if (mBattleArtPending && TexturesLoaded()) {
    FinalizeTextures();
    mBattleArtPending = false;
    Handle(Message("update_battles"), true);
  }
  TabInterfacePanel::Poll();
}

void DuviProfilePanel::Unload() {
  TabInterfacePanel::Unload();
  mStandInChars.reset();
  mStandIns.reset();
}

void DuviProfilePanel::SetDuviData(DuviData* band) {
  CancelBattleRequest();
  mBand = band;
  mBattleHistory.GetBattlesList().Clear();
}

bool DuviProfilePanel::DisplayingTourDuvi() const { return mBand && mBand == TourBand(); }

void DuviProfilePanel::UpdateTabFocus() {
  const bool summary = std::exchange(mDisplayTab, kSummaryTab) == kSummaryTab;
  RefreshTab(summary ? kSummaryTabIndex : kBattlesTabIndex);
  if (auto* focus = FindInScene<UIComponent>(summary ? "summary.btn" : "battles.lst")) {
    SetFocusComponent(focus);
  }
}

// Members

bool DuviProfilePanel::CanToggleMemberStatus(int row) const {
  const LineupMember* member = mLineup.GetLineupMember(row);
  if (!member || !OwnBand()) return false;
  return member->isDuviMember || mBand->RosterSize() < TourDuvi::kMaxMembers;
}

void DuviProfilePanel::SetToggleCandidate(int row) {
  if (const LineupMember* member = mLineup.GetLineupMember(row))
    mToggleCandidate = member->charGuid;
}

void DuviProfilePanel::ToggleMemberStatus(int row) {
  if (!CanToggleMemberStatus(row)) return;
  const LineupMember& member = *mLineup.GetLineupMember(row);
  if (member.charGuid != mToggleCandidate) return;
  if (member.isDuviMember) {
    OwnBand()->RemoveMember(member.charGuid);
  } else {
    OwnBand()->AddMember({member.charGuid, member.charName, member.nameUnchecked});
  }

  MemberStatusChangeMsg notice(member.charName, !member.isDuviMember);
  if (member.nameUnchecked) CensorString(notice.memberName);
  TheNetSession->SendMsgToAll(notice);
  mLineup.InitFromDuvi(mBand, DisplayingTourDuvi());
}

// Battles

void DuviProfilePanel::RequestBattleData() {
  if (mBattleRequestPending || !mBand || !Orbhall) return;
  mBattleRequestPending = true;
  Orbhall->GetBattlesByDuviByQuantity(mBand->Guid(), kMaxBattles, SystemLanguage().View(),
                                      mBattleHistory.GetBattlesList(), this);
}

void DuviProfilePanel::CancelBattleRequest() {
  if (mBattleRequestPending) OrbhallGateway::CancelOutstandingCalls(this);
  mBattleRequestPending = mBattleArtPending = false;
}

DataNode DuviProfilePanel::OnBattleAnswer(bool success) {
  if (!std::exchange(mBattleRequestPending, false)) return DataNode::Unhandled();
  if (!success) {
    TheDuviUI->TriggerEvent("dazi_error", Message("init", 0));
    return 1;
  }
  for (const DaziBattlesParticipatedInRow& battle : mBattleHistory.GetBattlesList().GetRowList()) {
    const String cover = CoverArtPath(battle.coverArt);
    if (!cover.empty() && !FindTex(battle.coverArt)) AddTex(cover, battle.coverArt, true);
  }
  mBattleArtPending = true;
  return 1;
}
