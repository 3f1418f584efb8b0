#include "game/net/game/PeerTest.h"

#include "engine/os/user/OnlineService.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/Net.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "middleware/core/CallContext.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/session/Session.h"
#include "platform/machine/Clock.h"
#include "support/backend/OwnPorts.h"

namespace {

/// The host's process runs once in this many frames.
constexpr int kHostStride = 6;

ControllerType ControllerFor(TrackType part) {
  if (part == kTrackDrum) return kControllerDrum;
  return part == kTrackVocals ? kControllerVocals : kControllerGuitar;
}

}  // namespace

PeerTest::PeerTest() : OtherMachines(mWarnings) {
  if (IsClient()) {
    mHost.emplace([] {});
    mHost->Run([this] {
      StartGame("Bob");
      ThePlatformMgr->SetConnected(true);
      TheNetSession->Reset(0, false);
      TheNetSession->IgnoreRemoteMessages();
    });
  }
  StartGame("Ann");
  mBackEnd.emplace();
  InterceptFrames();
}

PeerTest::~PeerTest() {
  GoHome();
  if (mHost) mHost->Kill();
  mBackEnd.reset();
  mPlayer.reset();
}

void PeerTest::StartGame(const char* name) {
  Launch({"--width", "160", "--height", "90", "--name", name, "--user_folder",
          mUserFolder.PathOf(name)});
  Game().SetDrawing(false);
  UseOwnPorts();
  EXPECT_TRUE(RunUntil([] { return Screen() == "title_screen" && !TheUI->InTransition(); }));
}

String PeerTest::Screen() { return TheUI->CurrentScreen() ? TheUI->CurrentScreen()->Name() : ""; }

DuviUser& PeerTest::UserAt(int player) { return *TheDuviUserMgr->GetDuviUser(player); }

SyncObjMsg PeerTest::StateOf(std::string_view tag, std::string_view hex) {
  SyncObjMsg state;
  state.tag = tag;
  state.mask = ~0u;
  state.data = Hex(hex);
  return state;
}

std::vector<int> PeerTest::PeersPlayers() const {
  std::vector<int> players{0, 1, 2, 3};
  std::erase_if(players, [&](int player) { return !TheNetSession->IsPlayerOf(player, mPeer); });
  return players;
}

// Frames

void PeerTest::Play(int frames) {
  for (; frames > 0; --frames) {
    Cooperate();
    const DuviUser* own = TheDuviUserMgr->GetDuviUser(TheNetSession->GetLocalHost());
    if (own && own->GetPlayer() && Screen() == "game_screen") mPlayer->Play(*own->GetPlayer());
    RunFrames(1);
    TakeSent();
    if (!mHost || ++mFrames % kHostStride != 0) continue;
    mHost->Run([] {
      platform::Clock::Step(kHostStride * platform::Clock::kNanosPerSecond / App::kFramesPerSecond);
      TheNet->Poll();
    });
  }
}

bool PeerTest::PlayUntil(const std::function<bool()>& done, int maxFrames) {
  for (; maxFrames > 0 && !done(); --maxFrames) Play(1);
  return done();
}

void PeerTest::Cooperate() {
  if (!TheNetSession->HasPlayerOn(mPeer)) return;
  if (TheNetSync->IsBlockingTransition()) {
    IsClient() ? Receive(mPeer, AllTransitionCompleteMsg())
               : Receive(mPeer, LocalTransitionCompleteMsg(PeersPlayers()));
  }
  if (TheNetSession->GetState() == NetSession::kLoading && Screen() == "game_screen") {
    IsClient() ? Receive(mPeer, StartGameOnTimeMsg(0)) : Receive(mPeer, FinishedLoadingMsg(mPeer));
  }
}

// The way there

bool PeerTest::Reach(const Stage& stage) {
  const std::string_view screen = stage.screen;
  if (!GoHome() || !Gather(stage.duel)) return false;
  if (screen == "matchmaking_screen") return true;
  Script("{band take_places}");
  if (screen == "song_sync_screen") return Lead(stage.screen), true;
  if (!Lead("song_select_screen")) return false;
  if (screen == "song_select_screen") return true;

  MetaPerformer::Current()->SelectSong(0, stage.song);
  if (!Lead("setup_screen")) return false;
  if (screen == "setup_screen") return true;
  if (!StartSong()) return false;
  if (screen == "game_screen") return true;

  IsClient() ? Receive(mPeer, EndGameMsg(1, false)) : TheNetSession->EndGame(1);
  return Lead(stage.screen);
}

bool PeerTest::GoHome() {
  const auto isAtRest = [] { return !TheUI->InTransition() && !TheNetSession->IsBusy(); };
  Script("{net_sync leave}");
  PlayUntil(isAtRest);
  for (int i = 0; i < 8 && Script("{duvi_ui has_event}").Bool(); ++i) {
    Script("{duvi_ui dismiss_event}");
    PlayUntil(isAtRest);
  }
  Script("{band go_home}");
  return PlayUntil(
      [&] { return isAtRest() && Screen() == "main_screen" && !DidezeSession::StillDeleting(); });
}

bool PeerTest::Gather(TrackType duel) {
  const bool isDuel = duel != kTrackNone;
  mPlayer.reset();
  Play(1);
  mPlayer.emplace(isDuel ? duel : kTrackGuitar);
  Script("{platform_mgr connect} {server login}");
  Play(1);
  if (!PlayUntil([] { return TheNet->IsServerConnected(); })) return false;

  // A join has left the controller with the user of another seat.
  int own = 0;
  while (own + 1 < kMaxUsers && !UserAt(own).IsJoypadConnected()) ++own;
  Script(MakeString("{lobby_panel open %s {user_mgr get_duvi_user %d}}",
                    isDuel ? "online_duel" : "online_coop", own));
  if (!PlayUntil([&] { return UserAt(own).IsParticipating() && !TheNetSession->IsBusy(); })) {
    return false;
  }
  Script("{stage_band lend_characters}");
  if (IsClient() && !JoinTheOtherProcess()) return false;

  Introduce(IsClient() ? 0 : 1, isDuel ? duel : kTrackBass);
  if (!isDuel) {
    Introduce(2, kTrackDrum);
    Introduce(3, kTrackVocals);
  }
  if (IsClient()) {
    // The leader, the venue, each player's slot, whether the roster is fixed, and the seed.
    Receive(mPeer, StateOf("gamecfg", MakeString("00 0000000d 'small_club_01' %s 00 00000007",
                                                 isDuel ? "00 01 ff ff" : "03 00 01 02")));
  }
  Play(1);
  return TheDuviUserMgr->GetParticipatingDuviUsers().size() == (isDuel ? 2u : 4u);
}

bool PeerTest::JoinTheOtherProcess() {
  const uint16_t port = mHost->Run([] {
    uint16_t listening = 0;
    Dideze::ObjDupProtocol::GetInstance()->IsListening(&listening);
    return listening;
  });
  NetSearchResult found({1, 1});
  Dideze::CallContext call;
  const Dideze::StationURL url(Dideze::InetAddress(Dideze::InetAddress::kLoopback, port));
  if (!TheNetSession->NetSession::Join(&found)) return false;
  Dideze::Session::JoinSessionImpl(&call, {url});
  PlayUntil([&] { return !call.CallIsInProgress(); });
  TheNetSession->Handle(SessionReadyMsg(call.GetState() == Dideze::CallContext::CallSuccess), true);

  mPeer = DidezeSession::HostMachine();
  JoinResponseMsg welcome(kJoinSuccess, 0);
  welcome.SetNewPlayerID(TheNetSession->GetLocalHost(), 1);
  Receive(mPeer, welcome);
  return !TheNetSession->IsHost();
}

/// The user in that seat, which is free, lends itself to the making of the message.
void PeerTest::Introduce(int seat, TrackType part) {
  DuviUser& user = UserAt(seat);
  user.SetMachineID(mPeer);
  user.SetUserName(MakeString("Guest %d", seat));
  user.SetControllerType(ControllerFor(part));
  user.SetTrackType(part);
  user.SetDifficulty(kDifficultyExpert);
  user.SetChar(PrefabChar::Get(seat), false);
  if (IsClient()) return Receive(mPeer, NewPlayerMsg(user));

  TheNetSession->InviteFriend({}, "", "");
  JoinRequestMsg request(std::array<User*, 1>{&user}, TheNetSession->Settings().ModeID());
  request.authentication = AddPlayerRequestMsg(user).authentication;
  Receive(mPeer, request);
}

bool PeerTest::Lead(const char* screen) {
  if (IsClient()) {
    NetResetScreenMsg request;
    request.screenName = screen;
    Receive(mPeer, request);
  } else {
    Script(MakeString("{ui reset_screen %s}", screen));
  }
  return PlayUntil([&] { return Screen() == screen && !TheUI->InTransition(); }, 120);
}

bool PeerTest::StartSong() {
  for (const int player : PeersPlayers()) {
    UserAt(player).SetReady(true);
    Receive(mPeer, ChangePlayerMsg(UserAt(player), 0));
  }
  TheNetSession->SetAllLocalReadyStatus(true);
  if (IsClient()) {
    Receive(mPeer, BeginLoadingMsg());
    Lead("game_screen");
  }
  return PlayUntil([] { return TheNetSession->GetState() == NetSession::kInGame; });
}
