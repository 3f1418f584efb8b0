#include "engine/os/InitStack.h"
#include "game/meta/bandprofile/DuviProfilePanel.h"
#include "game/meta/bandselect/DuviCreatePanel.h"
#include "game/meta/bandselect/DuviProvider.h"
#include "game/meta/bandselect/LogoProvider.h"
#include "game/meta/charselect/CharCreatorPanel.h"
#include "game/meta/charselect/CharPanel.h"
#include "game/meta/charselect/CharProvider.h"
#include "game/meta/charselect/CharSelectPanel.h"
#include "game/meta/outfits/InkPanel.h"
#include "game/meta/outfits/OutfitConfigPanel.h"
#include "game/meta/outfits/OutfitGroupPanel.h"
#include "game/meta/overlays/ContentLoadingPanel.h"
#include "game/meta/overlays/EventDialogPanel.h"
#include "game/meta/overlays/HelpBarPanel.h"
#include "game/meta/overlays/NetworkBusyPanel.h"
#include "game/meta/overlays/PassiveMessagesPanel.h"
#include "game/meta/panels/GameTimePanel.h"
#include "game/meta/panels/JukeboxPanel.h"
#include "game/meta/panels/MainPanel.h"
#include "game/meta/panels/MoviePanel.h"
#include "game/meta/panels/MultiSelectListPanel.h"
#include "game/meta/panels/PreloadPanel.h"
#include "game/meta/panels/SongFlowPanels.h"
#include "game/meta/panels/TexLoadPanel.h"
#include "game/meta/panels/TextEntryPanel.h"
#include "game/meta/profile/ProfileMgr.h"
#include "game/meta/save/AutoloadScreen.h"
#include "game/meta/save/MemcardMgr.h"
#include "game/meta/save/SaveScreen.h"
#include "game/meta/shell/HeldButtonPanel.h"
#include "game/meta/shell/MetaPanel.h"
#include "game/meta/shell/MetaPerformer.h"
#include "game/meta/shell/MetaUtl.h"
#include "game/meta/shell/MultiFocusScreen.h"
#include "game/meta/shell/SigninScreen.h"
#include "game/meta/songselect/SongOfferProvider.h"
#include "game/meta/training/CalibrationPanel.h"
#include "game/meta/training/CreditsPanel.h"
#include "game/meta/training/PracticeBackgroundPanel.h"
#include "game/meta/training/PracticePanel.h"
#include "game/meta/training/lessons/DrumTutorialPanel.h"
#include "game/meta/training/lessons/GuitarTutorialPanel.h"
#include "game/meta/training/lessons/TutorialDrawPanel.h"
#include "game/meta/training/lessons/VocalsTutorialPanel.h"
#include "game/meta/training/trainer/DrumTrainerPanel.h"
#include "game/net/friends/FriendsProvider.h"
#include "game/net/friends/MessagingProvider.h"
#include "game/net/lobby/SessionMgr.h"
#include "game/net/matchmaking/MatchmakingScreen.h"
#include "game/net/matchmaking/SessionFindingPanel.h"
#include "game/net/matchmaking/SessionPanel.h"
#include "game/net/matchmaking/SongSyncPanel.h"
#include "game/net/messages/MetaMessages.h"
#include "game/online/battles/DaziChallengeLoader.h"
#include "game/online/battles/OpenBattlesPanel.h"
#include "game/online/battles/news/DaziNewsFeedPanel.h"
#include "game/online/battles/panel/DaziPanel.h"
#include "game/online/gateway/UploadErrorMgr.h"
#include "game/online/leaderboards/LeaderboardsMgr.h"
#include "game/play/setup/GameMode.h"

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

constinit InitStack sManagers;

void RegisterClasses() {
  using Vtn::Object;
  Object::Register<DuviScreen, MultiFocusScreen, MetaPanel, HeldButtonPanel>();
  Object::Register<ContentLoadingPanel, EventDialogPanel, HelpBarPanel, NetworkBusyPanel,
                   PassiveMessagesPanel>();
  Object::Register<JukeboxPanel, LoadingPanel, MainPanel, NextSongPanel, PreloadPanel,
                   TexLoadPanel>();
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
  sManagers.Start(GameModeInit, GameModeTerminate);
  sManagers.Start(DuviProvider::Init, DuviProvider::Terminate);
  sManagers.Start(LogoProvider::Init, LogoProvider::Terminate);
  sManagers.Start(SongOfferProvider::Init, SongOfferProvider::Terminate);
  sManagers.Start(LeaderboardsMgr::Init, LeaderboardsMgr::Terminate);
  sManagers.Start(UploadErrorMgr::Init, UploadErrorMgr::Terminate);
  sManagers.Start(FriendsProvider::Init, FriendsProvider::Terminate);
  sManagers.Start(MessagingProvider::Init, MessagingProvider::Terminate);
  sManagers.Start(SessionMgr::Init, SessionMgr::Terminate);
  sManagers.Start(MemcardMgr::Init, MemcardMgr::Terminate);
  sManagers.Start(ProfileMgr::Init, ProfileMgr::Terminate);
  sManagers.Start(MetaPerformer::Init, MetaPerformer::Terminate);
  sManagers.Start(DaziChallengeLoader::Init, DaziChallengeLoader::Terminate);
  RegisterMetaMessages();
  UtlInit();
}

void MetaPanel::Terminate() { sManagers.TerminateAll(); }
