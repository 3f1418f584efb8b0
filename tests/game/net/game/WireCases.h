#pragma once

// A sound payload for every net message.

struct WireCase {
  const char* name;
  const char* payload;
};

/// In the order of their codes. A packed block is given as deflate's one stored block.
inline constexpr WireCase kMessages[] = {
    {"SyncObjMsg", "00000001 'a' 00000005 00000002 0102"},
    {"SyncPlayerMsg", "03"},
    {"SyncAllMsg", ""},
    {"JoinRequestMsg", "02 00 00000001 aa 03 00000000 00000002 bbcc fffffffe"},
    {"JoinResponseMsg", "00000009 00000004 00000001 00000002 00000003"},
    {"NewPlayerMsg", "00000002 00000001 aa"},
    {"AddPlayerRequestMsg", "00000002 00000001 aa 00000002 bbcc"},
    {"AddPlayerResponseMsg", "01 00000002 00000003"},
    {"PlayerLeftMsg", "00000002"},
    {"ChangePlayerMsg", "00000002 0000000f 00000001 aa"},
    {"BeginLoadingMsg", ""},
    {"FinishedLoadingMsg", "00000046"},
    {"StartGameOnTimeMsg", "00000001 00000002"},
    {"EndGameMsg", "00000002 01"},
    {"VoiceDataMsg", "00000002 00000001 aa"},
    {"DataArrayMsg", "00000001 00"},
    {"KickPlayerMsg", ""},
    {"CoattailsAchievementMsg", ""},
    {"DuviEventPreviewMsg", "01"},
    {"TriggerBackSoundMsg", ""},
    {"PlayerGameplayMsg", "01 16 00000002 00000003 ffffffff"},
    {"RestartGameMsg", ""},
    {"LoadAllCharsMsg", ""},
    {"PlayerStatsMsg",
     "00000001 00000002 00000003 3f000000 01 00000004 00000005 00 01 00000006 00000007 00000008"},
    {"SetPlayerTrackTypeMsg", "00000001 00000004 'drum'"},
    {"SetPlayerDifficultyMsg", "00000001 00000004 'easy'"},
    {"ReassignPlayerTrackTypeMsg", "00000001 00000003"},
    {"H2HSetTrackTypesMsg", ""},
    {"ReadyForSongsMsg", ""},
    {"LocalSongsMsg", "00000005 0000000a 01 0500 faff 00 00000000"},
    {"SharedSongsMsg", "00000004 00000009 01 0400 fbff 00000000"},
    {"LocalBattlesMsg", "00000001 00000002 00000001 00000001 'a' 00000000"},
    {"SharedBattlesMsg", "00000000 00000001 00000001 'b'"},
    {"StartLockMsg", "02"},
    {"LockResponseMsg", "01 00000002 00000001 00000003"},
    {"EndLockMsg", ""},
    {"ComponentFocusNetMsg", "ffffffff 00000005 'a.btn'"},
    {"ComponentSelectNetMsg", "00000001 00000005 'a.btn' 01"},
    {"ComponentScrollNetMsg", "00000001 00000005 'a.lst' 00000004 00000002"},
    {"LocalTransitionCompleteMsg", "02 00000000 00000002"},
    {"AllTransitionCompleteMsg", ""},
    {"NetGotoScreenMsg", "00000001 's' 01 00"},
    {"NetPushScreenMsg", "00000001 's'"},
    {"NetPopScreenMsg", "00000000"},
    {"NetResetScreenMsg", "00000001 's'"},
    {"NetForceResetScreenMsg", "00000001 's'"},
    {"NetSyncScreenMsg", "00000001 's' 01"},
    {"ReadyForTourMsg", "00000002 00000002 'Al'"},
    {"MemberStatusChangeMsg", "00000002 'Al' 01"},
};
