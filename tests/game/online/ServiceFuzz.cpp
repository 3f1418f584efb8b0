// What the back end says to the game, and what it is asked. The seeds are taken from the two as
// they talk.

#include "backend/services/ConfigService.h"
#include "backend/services/EntitiesService.h"
#include "backend/services/FriendsService.h"
#include "backend/services/LeaderboardsService.h"
#include "backend/services/LoginServices.h"
#include "backend/services/MatchMakingService.h"
#include "backend/services/MessagingService.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/Profile.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/net/Net.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/online/battles/BattleTest.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "support/fuzz/Fuzz.h"

namespace {

using Dideze::Buffer;
using Dideze::EndPoint;

/// Something that makes the game ask, on a screen that shows the answers.
struct Errand {
  const char* screen;
  const char* script;
};

constexpr Errand kErrands[] = {
    {"seating_screen", "{orbhall update_duvi {battle_band} ''} {orbhall user_login 0}"},
    {"seating_screen", "{session_searcher invite_accepted 0 1 FALSE}"},
    {"seating_screen", "{gamemode set local_network FALSE} {matchmaker find_players}"},
    {"friends_screen", "{friends_panel set tab friends} {friends_panel refresh}"},
    {"friends_screen", "{friends_panel set tab invites} {friends_panel refresh}"},
    {"board_screen", "{leaderboards set_type 0} {board_panel start_over}"},
    {"board_screen", "{leaderboards set_type 1} {board_panel start_over}"},
    {"board_screen", "{leaderboards set_type 2} {board_panel start_over}"},
    {"battle_list_screen", "{battle_list_panel enter}"},
    {"battle_screen", "{dazi_panel invalidate_cache} {dazi_panel enter}"},
    {"battle_screen", "{dazi_panel select_overall_result 1}"},
    {"battle_screen", "{dazi_panel play}"},
    {"battle_list_screen", "{ui goto_screen battle_news_screen}"},
    {"seating_screen", "{server logout} {server login}"},
};

constexpr uint8_t kRequestBit = 0x80;
/// A request's length, protocol and call id come before its method id.
constexpr size_t kProtocolAt = 4, kCallAt = 5, kMethodAt = 9;

/// So that a fuzzer has nothing sent out of this machine.
bool NamesAnotherHost(std::string_view input) {
  for (size_t at = 0; (at = input.find("address", at)) != input.npos; ++at) {
    if (!input.substr(at).starts_with("address=127.0.0.1;")) return true;
  }
  return false;
}

Dideze::Ref<Buffer> Framed(std::string_view payload) {
  Dideze::Message message;
  message.AppendRaw(payload.data(), payload.size());
  return Dideze::Ref(message.GetBuffer());
}

class ServiceFuzz : public BattleTest {
 protected:
  void SetUp() override {
    BattleTest::SetUp();
    Dideze::EventLog::GetInstance()->SetLogLevel(Dideze::EventLog::Fatal);
    Seat({"wii_roguitar"});
    Script("{tour choose_duvi {tour get_duvi}} {gamemode set_mode battle}");
    Dideze::Battle& battle = Open("duel", [](auto&, auto& details) {
      details.entryConditions = "A|F0|S0|Iguitar";
      details.performanceModifiers = "B|C|D|Mmedium";
    });
    battle.Record({OrbhallGateway::VtToQKGuid(mBand->Guid()), "Ours", "", 0, 100, 3, {}});
    battle.Record({{1, 1, 1, 1}, "Theirs", "", 0, 200, 3, {}});
    Owner().UpdateSoloScore("slowneon", kTrackDrum, kDifficultyHard, 500);
    TheLeaderboards->Highlight().token = "slowneon";
    Script("{leaderboards set_player_num 0} {leaderboards set_track_type 0}");
    BackEnd().standIn = std::bind_front(&ServiceFuzz::Serve, this);
    LogIn();
    Script("{orbhall update_duvi {battle_band} ''}");
    AwaitSilence();
    Orbhall->SubmitDuviScore("slowneon", 1, 2, 3, mBand->Guid(), nullptr);
    Orbhall->SubmitDuviFans(9, mBand->Guid());
    TheNetSession->InviteFriend({Script("{platform_mgr get_friend_key}").Str()}, "Hi", "Come;1");
    AwaitSilence();
    for (size_t errand = 0; errand < std::size(kErrands); ++errand) Run(errand);
    mLearning = false;
  }

  void TearDown() override { BackEnd().standIn = nullptr; }

  /// `answer` takes the place of the true one. It is a protocol, a method id and the results.
  bool Run(size_t errand, std::string_view answer = {}) {
    EnsureLogin();
    if (!IsOnScreenOf(errand)) Goto(errand);
    Orbhall->InvalidateDuviProfile(mBand->Guid());
    mErrand = errand;
    mAnswer = answer;
    Script(kErrands[errand].script);
    AwaitSilence();
    mErrand.reset();
    ReadTheLists();
    Script("{matchmaker cancel_find} {gamemode set local_network TRUE}");
    if (Script("{duvi_ui has_event}").Bool()) Script("{duvi_ui dismiss_event}");
    mWarnings.Take();
    return std::exchange(mAnswer, {}).empty();
  }

  static bool IsOnScreenOf(size_t errand) {
    return Script("{{ui current_screen} name}").Str() == kErrands[errand].screen;
  }

  void EnsureLogin() {
    if (TheNet->IsServerConnected()) return;
    Script("{platform_mgr connect} {server login}");
    EXPECT_TRUE(RunUntil([] { return Script("{server login}"), TheNet->IsServerConnected(); }));
    AwaitSilence();
  }

  /// For the errand whose script has that word.
  void AddAnswer(const char* word, char protocol, uint32_t method, const auto&... values) {
    const auto hasWord = [&](const Errand& errand) { return Contains(errand.script, word); };
    const auto errand = static_cast<char>(std::ranges::find_if(kErrands, hasWord) - kErrands);
    Dideze::Message results;
    Dideze::AddValues(results, method + 0x8000, values...);
    mAnswers.insert(std::string{errand, protocol} + FuzzSeed(results.GetPayload()));
  }

  std::set<std::string> mRequests;  ///< From the protocol on.
  std::set<std::string> mAnswers;   ///< An errand's number, and what Run takes.
  uint32_t mConnectionID = 0;

 private:
  void Goto(size_t errand) {
    Script(
        MakeString("{dazi_panel set_battle_data 1 {battle_band}}"
                   "{if {tour num_challenges} {{battle_band} set_event {tour get_challenge 0}}}"
                   "{ui reset_screen %s}",
                   kErrands[errand].screen));
    AwaitSilence();
  }

  void AwaitSilence() {
    constexpr int kSilentFrames = 8;
    mSilentFrames = 0;
    std::ignore = RunUntil([&] {
      const bool waits = TheNet->GetServer()->IsLoggingIn() || TheUI->InTransition();
      return !waits && mSilentFrames++ == kSilentFrames;
    });
  }

  /// As drawing them would.
  static void ReadTheLists() {
    const UIPanel* panel = TheUI->FocusPanel();
    if (!panel || !panel->LoadedDir()) return;
    for (UIList* list : ObjDirItr<UIList>(panel->LoadedDir(), true)) list->Draw();
  }

  void Serve(EndPoint* connection, Buffer* buffer) {
    const std::string request = FuzzSeed(buffer->GetContent());
    const auto protocol = static_cast<char>(request[kProtocolAt] & ~kRequestBit);
    if (protocol == request[kProtocolAt]) return;
    mSilentFrames = 0;
    if (BackEnd().FindLogin(connection->GetConnectionID())) {
      mConnectionID = connection->GetConnectionID();
    }
    if (mAnswer.starts_with(String{protocol, request[kMethodAt]})) {
      const String header = String{protocol, true} + request.substr(kCallAt, 4);
      connection->_Send(Framed(header + std::exchange(mAnswer, {}).substr(1)).Get(),
                        EndPoint::kReliable);
      return;
    }
    BackEnd().BackEndServer::Receive(connection, buffer);
    if (mLearning) Learn(connection, request.substr(kProtocolAt));
  }

  /// Has the request served once more, to see the answer.
  void Learn(EndPoint* connection, const String& request) {
    using namespace Dideze;
    mRequests.insert(request);
    for (Dideze::Service* service :
         Services<TicketService, ConnectionService, MatchMakingService, SearchService,
                  FriendsService, MessagingService, EntitiesService, LeaderboardsService,
                  BattlesService>()) {
      const auto protocol = static_cast<char>(service->GetProtocolID());
      if (protocol != (request[0] & 0x7f) || !mErrand) continue;
      Dideze::Message call(Framed(request.substr(kMethodAt - kProtocolAt))), results;
      service->DispatchCallRequest(call, results, connection);
      const std::string answer = FuzzSeed(results.GetPayload());
      if (NamesAnotherHost(answer)) continue;
      mAnswers.insert(std::string{static_cast<char>(*mErrand), protocol} + answer);
    }
  }

  template <class... Kinds>
  std::vector<Dideze::Service*> Services() {
    return {BackEnd().FindService<Kinds>()...};
  }

  bool mLearning = true;
  std::optional<size_t> mErrand;
  String mAnswer;
  int mSilentFrames = 0;
};

TEST_F(ServiceFuzz, Answer) {
  // Alone at the back end, the game finds no sessions, friends or news.
  auto session = std::make_unique<Dideze::VeltranoGathering>();
  NetSearchResult::New({1, 1})->WriteTo(*session);
  Dideze::qList<Dideze::GatheringHolder> sessions;
  sessions.emplace_back(std::move(session));
  AddAnswer("find_players", 110, 1, sessions);
  AddAnswer("tab friends", 20, 10, Dideze::qList<Dideze::FriendData>(2));
  for (const char* news : {"a|Duel|5|2", "b|Duel|5|2|60", "c|Duel|1|2|60", "d|Duel|3"}) {
    AddAnswer("news", 107, 12, Dideze::DateTime(), Dideze::String("1"),
              Dideze::qList<Dideze::QKDaziNewsItem>{{news, "slowneon"}});
  }

  // A change of screen costs more than many answers.
  constexpr int kLeastStay = 30;
  int stay = 0;
  Fuzz({mAnswers.begin(), mAnswers.end()}, [&](std::string_view input) {
    if (input.empty() || NamesAnotherHost(input)) return false;
    const size_t errand = static_cast<uint8_t>(input[0]) % std::size(kErrands);
    if (!IsOnScreenOf(errand)) {
      if (++stay < kLeastStay && !mAnswers.contains(String(input))) return false;
      stay = 0;
    }
    return Run(errand, input.substr(1));
  });
}

// The back end can call the game too, and passes its messages on in the form in which they came.
TEST_F(ServiceFuzz, RequestInEitherDirection) {
  // The methods that no errand calls get small numbers for arguments.
  constexpr uint32_t kLastMethod = 40;
  for (const uint8_t protocol : {3, 10, 11, 20, 21, 23, 25, 102, 103, 104, 107}) {
    for (uint32_t method = 1; method <= kLastMethod; ++method) {
      Dideze::Message request;
      Dideze::AddValues(request, static_cast<uint8_t>(protocol | kRequestBit), 1u, method, 1u, 1u);
      mRequests.insert(FuzzSeed(request.GetPayload()) + std::string(64, '\0'));
    }
  }

  Fuzz({mRequests.begin(), mRequests.end()}, [&](std::string_view request) {
    if (NamesAnotherHost(request)) return true;
    EnsureLogin();
    {
      Dideze::ScopedCS lock(Dideze::Scheduler::SystemLock());
      const Dideze::BackEndServer::Login* login = BackEnd().FindLogin(mConnectionID);
      if (!login) return false;
      login->connection->_Send(Framed(request).Get(), EndPoint::kReliable);
      BackEnd().BackEndServer::Receive(login->connection, Framed(request).Get());
    }
    RunFrames(1);
    mWarnings.Take();
    return true;
  });
}

}  // namespace
