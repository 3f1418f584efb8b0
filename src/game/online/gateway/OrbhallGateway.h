#pragma once

#include <memory>
#include <span>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/MsgSource.h"
#include "engine/system/DateTime.h"
#include "engine/system/VtGuid.h"
#include "game/net/session/JobMgr.h"
#include "game/online/gateway/ContextWrapper.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"

namespace Dideze {
class DateTime;
struct QKGuid;
}  // namespace Dideze

class DaziBattleDetails;
class DaziBattleResultsByDuviInfo;
class DaziBattleResultsList;
class DaziBattlesParticipatedInList;
class DaziNewsList;
class DaziOpenBattlesList;
class DaziPlayBattleResponse;
class DaziRecordBattleResponse;
class DuviProfileCache;
class DuviResultList;
class OnlineID;
class PlayerResultList;
class PresenceResultList;
class Profile;
class RemoteDuviData;
class Server;
class TourCharLocal;
class TourDuvi;
struct Friend;
struct ServerStatusChangedMsg;

/// The game's client of the online service. It logs in whenever it may, and passes the server's
/// messages on to its own sinks. Scripts know it as "orbhall".
///
/// Every request ends in one OrbhallOpCompleteMsg to its `callback`, which may be null: from Poll,
/// or before the request returns if it is refused. Until then the network thread may write to the
/// list or record that was passed, so whoever gives that up cancels first.
class OrbhallGateway : public MsgSource {
 public:
  enum State : int { kLoggedOut, kLoggingIn, kLoggedIn, kLoggingOut, kConnectionLost };

  /// The song that stands for the total of all the disc's songs.
  static constexpr char kCareer[] = "career";
  /// The two values that the game sends for the flags of a check or an upload.
  static constexpr int kBasicChecks = 3;
  static constexpr int kAllChecks = 7;

  /// Makes Orbhall. After Net::Init.
  static void Init();
  static void Terminate();
  ~OrbhallGateway() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  /// Once a frame, after Net::Poll.
  void Poll();

  State GetState() const { return mState; }
  /// Whether requests are sent, rather than refused.
  bool IsConnected() const;
  /// Whether the game mode cannot do without the service.
  static bool IsLoginMandatory();
  void ForceLogout();

  /// Drops the object's calls, of which it then hears nothing. Safe where there is no gateway.
  static void CancelOutstandingCalls(const Vtn::Object* callback);
  void FailAllOutstandingCalls() { mPool.FailAllContexts(); }

  // The service's forms of the game's values. An unknown part or difficulty is -1.

  static int8_t GetRoleID(TrackType part);
  static int8_t GetDifficultyID(int difficulty);
  static Dideze::QKGuid VtToQKGuid(const VtGuid& guid);
  static VtGuid QKToVtGuid(const Dideze::QKGuid& guid);
  static Dideze::DateTime ToServiceDate(const DateTime& time);
  /// "Never" is the empty date.
  static DateTime FromServiceDate(const Dideze::DateTime& time);

  // Scores

  void SubmitPlayerScore(Symbol song, TrackType part, int difficulty, int score, int totalScore,
                         int user, Vtn::Object* callback);
  void SubmitDuviScore(Symbol song, int score, int totalScore, int fans, const VtGuid& band,
                       Vtn::Object* callback);
  void SubmitDuviFans(int fans, const VtGuid& band);

  // Leaderboards: `count` rows around a player or band, as many from a rank on, or the rows of
  // some friends and of this machine.

  void GetPlayerStatsByID(uint32_t playerID, Symbol song, TrackType part, int count,
                          PlayerResultList& list, Vtn::Object* callback);
  void GetPlayerStatsByRanking(int rank, Symbol song, TrackType part, int count,
                               PlayerResultList& list, Vtn::Object* callback);
  void GetPlayerStatsByFriends(Symbol song, TrackType part, std::span<const Friend> friends,
                               PlayerResultList& list, Vtn::Object* callback);
  void GetDuviStatsByID(const VtGuid& band, Symbol song, int count, DuviResultList& list,
                        Vtn::Object* callback);
  void GetDuviStatsByRanking(int rank, Symbol song, int count, DuviResultList& list,
                             Vtn::Object* callback);
  void GetDuviStatsByFriends(Symbol song, std::span<const Friend> friends, DuviResultList& list,
                             Vtn::Object* callback);
  void GetDuviFansByID(const VtGuid& band, int count, DuviResultList& list, Vtn::Object* callback);
  void GetDuviFansByRanking(int rank, int count, DuviResultList& list, Vtn::Object* callback);
  void GetDuviFansByFriends(std::span<const Friend> friends, DuviResultList& list,
                            Vtn::Object* callback);

  // Characters and bands. The code of a success is the service's verdict on the name or motto.

  void UpdateChar(TourCharLocal* character, Vtn::Object* callback, int callerValue, int flags);
  void UpdateCharSecData(TourCharLocal* character, Vtn::Object* callback, int callerValue);
  void UpdateDuvi(TourDuvi* band, Vtn::Object* callback, int callerValue, int flags);
  void VerifyCharName(std::string_view name, Vtn::Object* callback, int callerValue, int flags);
  void VerifyDuviName(std::string_view name, Vtn::Object* callback, int callerValue, int flags);
  void VerifyDuviMotto(std::string_view motto, Vtn::Object* callback, int callerValue, int flags);

  /// Sets `out` to a profile of the gateway's cache, or to null. One that is cached is answered at
  /// once.
  void GetDuviProfile(const VtGuid& band, RemoteDuviData** out, Vtn::Object* callback,
                      int callerValue);
  void InvalidateDuviProfile(const VtGuid& band);
  void GetPresenceInfo(std::span<const OnlineID* const> users, PresenceResultList& list,
                       Vtn::Object* callback);

  // Battles

  void GetBattleById(uint32_t battleID, std::string_view language, DaziBattleDetails* details,
                     Vtn::Object* callback);
  void GetOpenBattles(const VtGuid& band, std::string_view filter, std::string_view language,
                      DaziOpenBattlesList& list, Vtn::Object* callback);
  void GetOpenBattleResultsByDuvi(uint32_t battleID, const VtGuid& band,
                                  DaziBattleResultsByDuviInfo* info, Vtn::Object* callback);
  void GetBattlesByDuviByQuantity(const VtGuid& band, uint32_t quantity, std::string_view language,
                                  DaziBattlesParticipatedInList& list, Vtn::Object* callback);
  void PlayBattle(uint32_t battleID, const VtGuid& band, DaziPlayBattleResponse* response,
                  Vtn::Object* callback);
  void GetBattleResultsByDuvi(uint32_t battleID, const VtGuid& band, uint32_t quantity,
                              uint32_t offset, DaziBattleResultsList& list, Vtn::Object* callback);
  void GetBattleResultsByRankRange(uint32_t battleID, uint32_t firstRank, uint32_t lastRank,
                                   DaziBattleResultsList& list, Vtn::Object* callback);
  void GetBattleResultsByFriends(uint32_t battleID, const VtGuid& band, DaziBattleResultsList& list,
                                 Vtn::Object* callback);
  void RecordBattleScore(uint32_t battleID, const VtGuid& band, uint32_t score, uint32_t stars,
                         DaziRecordBattleResponse* response, Vtn::Object* callback);
  void GetDailyNews(const VtGuid& band, std::string_view language, const DateTime& since,
                    std::string_view cookies, DaziNewsList& list, Vtn::Object* callback);
  /// Says who the pad's friends are, for the rankings among them.
  void UpdateFriendList(int pad, std::span<const Friend> friends, Vtn::Object* callback);
  /// Does that if they have changed.
  void UpdateFriends(int pad);

 private:
  struct Clients;
  struct ConfigRequest;
  class IdUpdater;

  using Call = Dideze::ProtocolCallContext;

  /// A call whose answer is a code.
  struct EntityCall {
    Call* context = nullptr;
    int8_t* code = nullptr;

    explicit operator bool() const { return context; }
  };

  OrbhallGateway();

  bool MayLogIn() const;
  void OnServerStatusChanged(const ServerStatusChangedMsg& msg);
  void OnServerUp();
  void OnServerDown();
  void DropClients();
  void OnConnectionStatusChanged(bool connected);
  void OnProfileChanged(const Profile* profile);

  static String PrepareConfig();
  void PollConfig();
  static void ExecuteConfig(std::string_view text);

  /// 0 when the user is not logged in.
  uint32_t PlayerIDOf(int user) const;
  static void SendFailure(Vtn::Object* callback, int code, int callerValue);

  // Each gives no call when the request is refused, which the callback has then been told.
  Call* BeginCall(Vtn::Object* callback, Updatable* filler = nullptr);
  template <class List>
  Call* BeginCall(List& list, Vtn::Object* callback) {
    if (IsConnected()) list.Clear();
    return BeginCall(callback, &list);
  }
  EntityCall BeginEntityCall(bool loggedIn, Vtn::Object* callback, int callerValue);

  Server& mServer;
  State mState = kLoggedOut;
  int64_t mRetryLoginMs = 0;  ///< By SystemMs; 0 before the first login has ended.
  bool mLoginBlocked = false;
  std::unique_ptr<Clients> mClients;       ///< Null while logged out.
  std::unique_ptr<ConfigRequest> mConfig;  ///< Null unless it is pending.

  // Each relies on those above it.
  std::unique_ptr<DuviProfileCache> mProfiles;
  ContextWrapperPool mPool;
  JobMgr mJobs{this};
};

/// Null outside OrbhallGateway::Init and Terminate.
extern OrbhallGateway* Orbhall;
