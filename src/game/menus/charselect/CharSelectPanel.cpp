#include "game/menus/charselect/CharSelectPanel.h"

#include "engine/char/clips/CharClip.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UIProxy.h"
#include "game/band/characters/CharCache.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

constexpr int kNoUser = -1;

int MaxPlayers() { return TheGameMode->Property("max_players").Int(); }

bool ScreenShowsChar(int userNum) {
  UIScreen* screen = TheUI->BottomScreen();
  const DataNode answer =
      screen ? screen->Handle(Message("show_char", userNum), false) : DataNode::Unhandled();
  return answer.IsUnhandled() || answer.Bool();
}

void ShowAllOutfits(const CompositeCharacter& character) {
  if (OutfitLoader* loader = character.GetOutfitLoader()) {
    for (OutfitLoader::Category& category : loader->Categories()) category.SetAllowShowing(true);
  }
}

bool IsPlayingAttitude(const CompositeCharacter& character) {
  const CharClip* clip = character.Driver() ? character.Driver()->LastClip() : nullptr;
  return clip && Contains(clip->Name(), "attitude");
}

}  // namespace

void CharLoadingPanel::Enter() {
  UIPanel::Enter();
  if (CharSelectPanel::sInstance) CharSelectPanel::sInstance->SetLoadingPanel(this);
}

Symbol CharSelectPanel::Mode() {
  if (MaxPlayers() == 4) return "coop";
  return MaxPlayers() == 2 ? "hth" : "";
}

CharSelectPanel::CharSelectPanel() : mCreatorUser(this), mCreatorProxy(this), mProxies(this) {
  sInstance = this;
}

CharSelectPanel::~CharSelectPanel() {
  if (sInstance == this) sInstance = nullptr;
}

DataNode CharSelectPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharSelectPanel> kMessages{
      {"set_creator_user", &CharSelectPanel::SetCreatorUser},
      {"select_cam", &CharSelectPanel::SelectCam},
      {"select_next_cam", &CharSelectPanel::SelectNextCam},
      {"play_attitude_group", &CharSelectPanel::PlayAttitudeGroup},
      {"set_anim_group", [](CharSelectPanel&) {}},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void CharSelectPanel::SetCreatorUser(DuviUser* user) { mCreatorUser = user; }

void CharSelectPanel::FinishLoad() {
  UIPanel::FinishLoad();
  mProxies.clear();
  mProxies.resize(MaxPlayers());
  for (int slot = 0; slot < MaxPlayers(); ++slot) {
    mProxies[slot] = FindInScene<UIProxy>(MakeString("%s%i.pxy", Mode(), slot), false);
  }
  mCreatorProxy = FindInScene<UIProxy>("creator.pxy", false);
}

void CharSelectPanel::Enter() {
  UIPanel::Enter();
  if (LoadedDir()) LoadedDir()->SyncObjects();
}

void CharSelectPanel::Poll() {
  UIPanel::Poll();
  if (mCreatorUser) {
    if (!mProxies.empty()) ShowUser(0, mCreatorProxy, mCreatorUser->UserNum());
    return;
  }
  for (int slot = 0; slot < std::ssize(mProxies); ++slot) {
    ShowUser(slot, mProxies[slot], TheDuviUserMgr->GetPlayerFromSlot(slot));
  }
}

void CharSelectPanel::ShowUser(int index, UIProxy* proxy, int userNum) {
  if (!proxy) return;
  CompositeCharacter* character = userNum == kNoUser ? nullptr : TheCharCache->Loaded(userNum);
  const bool show = userNum != kNoUser && ScreenShowsChar(userNum);
  if (character && show) ShowAllOutfits(*character);
  ShowLoading(index, show && !character && TheDuviUserMgr->IsParticipating(userNum) &&
                         TheCharCache->Requested(userNum));
  if (proxy->ProxyDir() != character) {
    HookupProxy(proxy, character);
    if (character) character->ChangeGroup("shell", false, kPlayNow);
  }
  proxy->SetShowing(show);
}

void CharSelectPanel::ShowLoading(int index, bool show) const {
  if (!mLoadingPanel || mLoadingPanel->GetState() == kUnloaded) return;
  auto* indicator = mLoadingPanel->FindInScene<RndGroup>(MakeString("loading%i.grp", index), false);
  if (indicator) indicator->SetShowing(show);
}

void CharSelectPanel::HookupProxy(UIProxy* proxy, CompositeCharacter* character) {
  for (UIProxy* other : ObjDirItr<UIProxy>(LoadedDir(), true)) {
    if (other != proxy && other->ProxyDir() == character) other->SetProxyDir(nullptr);
  }
  proxy->SetProxyDir(character);
}

void CharSelectPanel::SelectNextCam() {
  if (IsUp()) mShots.SelectNext();
}

void CharSelectPanel::ShowAttitude(CompositeCharacter& character) {
  character.ChangeGroup("attitude", false, kPlayRestart);
  character.ChangeGroup("shell", false, kPlayLast);
}

void CharSelectPanel::PlayAttitudeGroup() {
  CompositeCharacter* character =
      mCreatorUser ? TheCharCache->Loaded(mCreatorUser->UserNum()) : nullptr;
  if (!character) return;
  if (character->GetAttitude() == mLastAttitude && IsPlayingAttitude(*character)) return;
  ShowAttitude(*character);
  mLastAttitude = character->GetAttitude();
}
