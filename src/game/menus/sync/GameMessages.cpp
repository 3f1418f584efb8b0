#include "game/menus/sync/GameMessages.h"

#include "game/band/session/PlayerProviders.h"
#include "game/band/setup/SetupMessages.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/tour/BattleMessages.h"
#include "game/menus/bandprofile/DuviProfilePanel.h"
#include "game/menus/overlays/PassiveMessenger.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/LockMessages.h"
#include "game/menus/sync/MetaMessages.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/play/session/PlayMessages.h"

// A message's place is its code, so a new one goes to the end.
void RegisterGameMessages() {
  TheNetMessageFactory->Register<
      KickPlayerMsg, CoattailsAchievementMsg, DuviEventPreviewMsg, TriggerBackSoundMsg,
      PlayerGameplayMsg, RestartGameMsg, LoadAllCharsMsg, PlayerStatsMsg, SetPlayerTrackTypeMsg,
      SetPlayerDifficultyMsg, ReassignPlayerTrackTypeMsg, H2HSetTrackTypesMsg, ReadyForSongsMsg,
      LocalSongsMsg, SharedSongsMsg, LocalBattlesMsg, SharedBattlesMsg, StartLockMsg,
      LockResponseMsg, EndLockMsg, ComponentFocusNetMsg, ComponentSelectNetMsg,
      ComponentScrollNetMsg, LocalTransitionCompleteMsg, AllTransitionCompleteMsg, NetGotoScreenMsg,
      NetPushScreenMsg, NetPopScreenMsg, NetResetScreenMsg, NetForceResetScreenMsg,
      NetSyncScreenMsg, ReadyForTourMsg, MemberStatusChangeMsg>();
}
