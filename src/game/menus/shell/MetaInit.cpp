#include "engine/os/InitStack.h"
#include "engine/ui/HeldButtonPanel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/menus/bandprofile/DuviProfilePanel.h"
#include "game/menus/bandselect/DuviCreatePanel.h"
#include "game/menus/bandselect/DuviProvider.h"
#include "game/menus/bandselect/LogoProvider.h"
#include "game/menus/battles/DaziChallengeLoader.h"
#include "game/menus/battles/OpenBattlesPanel.h"
#include "game/menus/battles/news/DaziNewsFeedPanel.h"
#include "game/menus/battles/panel/DaziPanel.h"
#include "game/menus/charselect/CharCreatorPanel.h"
#include "game/menus/charselect/CharPanel.h"
#include "game/menus/charselect/CharProvider.h"
#include "game/menus/charselect/CharSelectPanel.h"
#include "game/menus/friends/FriendsProvider.h"
#include "game/menus/friends/MessagingProvider.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/SessionFindingPanel.h"
#include "game/menus/lobby/SessionPanel.h"
#include "game/menus/lobby/SongSyncPanel.h"
#include "game/menus/outfits/InkPanel.h"
#include "game/menus/outfits/OutfitConfigPanel.h"
#include "game/menus/outfits/OutfitGroupPanel.h"
#include "game/menus/overlays/ContentLoadingPanel.h"
#include "game/menus/overlays/EventDialogPanel.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/overlays/NetworkBusyPanel.h"
#include "game/menus/overlays/PassiveMessagesPanel.h"
#include "game/menus/panels/GameTimePanel.h"
#include "game/menus/panels/JukeboxPanel.h"
#include "game/menus/panels/MoviePanel.h"
#include "game/menus/panels/MultiSelectListPanel.h"
#include "game/menus/panels/PreloadPanel.h"
#include "game/menus/panels/SongFlowPanels.h"
#include "game/menus/panels/TexLoadPanel.h"
#include "game/menus/panels/TextEntryPanel.h"
#include "game/menus/save/AutoloadScreen.h"
#include "game/menus/save/MemcardMgr.h"
#include "game/menus/save/SaveScreen.h"
#include "game/menus/shell/MetaPanel.h"
#include "game/menus/shell/MetaUtl.h"
#include "game/menus/shell/MultiFocusScreen.h"
#include "game/menus/shell/SigninScreen.h"
#include "game/menus/songselect/SongOfferProvider.h"
#include "game/menus/sync/GameMessages.h"
#include "game/menus/training/CalibrationPanel.h"
#include "game/menus/training/CreditsPanel.h"
#include "game/menus/training/PracticeBackgroundPanel.h"
#include "game/menus/training/PracticePanel.h"
#include "game/menus/training/lessons/DrumTutorialPanel.h"
#include "game/menus/training/lessons/GuitarTutorialPanel.h"
#include "game/menus/training/lessons/TutorialDrawPanel.h"
#include "game/menus/training/lessons/VocalsTutorialPanel.h"
#include "game/menus/training/trainer/DrumTrainerPanel.h"
#include "game/online/gateway/UploadErrorMgr.h"

namespace {

// The game has no store and no tour challenges. Scripts can still make their panels, which do what
// their types say and no more.
#define PLAIN_PANEL(Class, Base) \
  struct Class : Base {          \
    OBJ_CLASS_NAME(#Class)       \
  }
PLAIN_PANEL(StoreMainPanel, UIPanel);
PLAIN_PANEL(StorePanel, UIPanel);
PLAIN_PANEL(StoreHeldButtonPanel, HeldButtonPanel);
PLAIN_PANEL(StoreUIPanel, UIPanel);
PLAIN_PANEL(StoreUnloadPanel, UIPanel);
PLAIN_PANEL(TourChallengeCompletePanel, UIPanel);
PLAIN_PANEL(TourChallengeDetailsPanel, UIPanel);
PLAIN_PANEL(TourChallengePanel, UIPanel);
PLAIN_PANEL(TourChallengeTierPanel, UIPanel);
#undef PLAIN_PANEL

/// On the heap, so that a library that ends the program does not unwind it among the destructors of
/// statics.
InitStack* sManagers = nullptr;

void RegisterClasses() {
  using Vtn::Object;
  Object::Register<DuviScreen, MultiFocusScreen, MetaPanel, HeldButtonPanel>();
  Object::Register<ContentLoadingPanel, EventDialogPanel, HelpBarPanel, NetworkBusyPanel,
                   PassiveMessagesPanel>();
  Object::Register<JukeboxPanel, LoadingPanel, NextSongPanel, PreloadPanel, TexLoadPanel>();
  Object::Register<StoreMainPanel, StorePanel, StoreHeldButtonPanel, StoreUIPanel,
                   StoreUnloadPanel>();
  Object::Register<TourChallengeCompletePanel, TourChallengeDetailsPanel, TourChallengePanel,
                   TourChallengeTierPanel>();
  Object::Register<AutoloadScreen, SaveScreen>();
  Object::Register<CalibrationPanel, CreditsPanel, MoviePanel, GameTimePanel>();
  Object::Register<PracticePanel, PracticeBackgroundPanel, DrumTrainerPanel>();
  Object::Register<TutorialPanel, GuitarTutorialPanel, DrumTutorialPanel, VocalsTutorialPanel,
                   TutorialBackgroundPanel, TutorialTVScreenPanel, TutorialTVOverlayPanel>();
  Object::Register<MultiSelectListPanel, SigninScreen, TabInterfacePanel, TextEntryPanel>();
  Object::Register<DuviCreatePanel, DuviProfilePanel, DuviSelectPanel>();
  Object::Register<OpenBattlesPanel, DaziPanel, DaziNewsFeedPanel>();
  Object::Register<CharCreatorPanel, CharLoadingPanel, CharPanel, CharProvider, CharSelectPanel>();
  Object::Register<InkPanel, OutfitConfigPanel, OutfitGroupPanel, OutfitPanel>();
  Object::Register<MatchmakingScreen, SessionFindingPanel, SessionPanel, SongSyncPanel>();
}

}  // namespace

void MetaPanel::Init() {
  RegisterClasses();
  RegisterGameMessages();
  sManagers = new InitStack;
  sManagers->Start(GameModeInit, GameModeTerminate);
  sManagers->Start(DuviProvider::Init, DuviProvider::Terminate);
  sManagers->Start(LogoProvider::Init, LogoProvider::Terminate);
  sManagers->Start(SongOfferProvider::Init, SongOfferProvider::Terminate);
  sManagers->Start(LeaderboardsMgr::Init, LeaderboardsMgr::Terminate);
  sManagers->Start(UploadErrorMgr::Init, UploadErrorMgr::Terminate);
  sManagers->Start(FriendsProvider::Init, FriendsProvider::Terminate);
  sManagers->Start(MessagingProvider::Init, MessagingProvider::Terminate);
  sManagers->Start(SessionMgr::Init, SessionMgr::Terminate);
  sManagers->Start(MemcardMgr::Init, MemcardMgr::Terminate);
  sManagers->Start(ProfileMgr::Init, ProfileMgr::Terminate);
  sManagers->Start(MetaPerformer::Init, MetaPerformer::Terminate);
  sManagers->Start(DaziChallengeLoader::Init, DaziChallengeLoader::Terminate);
  UtlInit();
}

void MetaPanel::Terminate() { delete std::exchange(sManagers, nullptr); }
