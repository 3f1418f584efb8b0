#pragma once

#include <array>
#include <limits>
#include <memory>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"
#include "game/band/songs/Extent.h"
#include "game/net/NetGameData.h"
#include "game/net/sync/Synchronizable.h"

class DuviUser;
class Player;
class PlayerTrackConfigList;
class Providers;
class Track;
struct NewRemotePlayerMsg;
struct RemotePlayerLeftMsg;
enum TrackInstrument : int;

/// The set-up of the next or current song beyond what each user holds: the venue, who plays which
/// chart track, the practice range. The leader's console mirrors it to the others, and it describes
/// the game to the session. The game panel owns it; scripts know it as "gamecfg".
class GameConfig : public virtual Vtn::Object, public Synchronizable, public NetGameData {
 public:
  /// Why AuthenticateJoin refuses.
  enum JoinRefusal : int {
    kRefuseJoiningClosed = 0,
    kRefusePrivate = 2,
    kRefuseNotMember = 3,
    kRefuseNoRoom = 4,
  };

  OBJ_CLASS_NAME("GameConfig")
  GameConfig();
  ~GameConfig() override;

  /// Back to the start of a new session: no slots, no songs, the first venue.
  void Reset() override;

  Symbol GetVenue() const { return mVenue; }
  void SetVenue(Symbol venue);
  /// The name up to its last underscore.
  String GetVenueDir(Symbol venue) const;
  DataArray* VenueData(Symbol venue) const;
  bool IsVenueAvailable(Symbol venue) const;
  float GetSongLimitMs() const { return mSongLimitMs; }
  void ChangeRandomSeed();

  // Slots and players

  void SetPlayerSlotNum(int userNum, int slot);
  /// Gives a slot to each user of the session who has none.
  void AutoAssignMissingSlots();
  void DisableAvailablePlayer(int userNum) { mUnavailablePlayer = userNum; }
  // A number that no user has gives false or null.
  bool IsPlayerLocal(int userNum) const;
  Player* GetPlayer(int userNum) const;
  Track* GetTrack(int userNum) const;
  bool IsMultiplayerVs() const;
  Difficulty GetAverageDifficulty() const;
  Difficulty GetMaxDifficulty() const;
  bool IsInstrumentUsed(Symbol track) const;
  bool IsOnlyInstrumentUsed(Symbol track) const;

  /// Chooses the characters who stand on stage; see CastCharacters. With `net`, on every console.
  void LoadAllChars(bool net, bool world);
  /// The row of the leader's list of bands that the jukebox shows: 0 is a random band, and the
  /// saved ones follow. -1 before a choice.
  int JukeboxBand() const { return mJukeboxBand; }
  void SetJukeboxBand(int row) { mJukeboxBand = row; }

  // Chart tracks

  /// Fills the track configuration, with an entry for each user number.
  void AssignTracks();
  PlayerTrackConfigList& GetConfigList() const { return *mTrackConfigs; }
  int GetOriginalTrackNum(int userNum) const;
  int GetTrackNum(int userNum) const;
  /// From left to right on the screen.
  std::vector<TrackInstrument> GetInstrumentTrackOrder(bool leaveOutVocals) const;

  // Practice. Section -1 is the whole song.

  void GetPracticeSections(int& first, int& last) const;
  /// From the start of the first section that is being practised to the end of the last.
  Extent PracticeRange() const;
  void GetSectionBounds(int section, float& startMs, float& endMs) const;
  void GetSectionBoundsTick(int section, int& startTick, int& endTick) const;
  int PracticeSpeed() const { return mPracticeSpeed; }
  bool WantCoda() const;

  // The session

  /// While it is active, users who leave keep their set-up.
  void SetActiveRoster(bool active);
  void SetJoiningAllowed(bool allowed);
  /// Whether a song is under way and it is for this console to end it.
  bool CanEndGame() const;

  int GetNumPlayersAllowed() const override;
  bool IsRanked() const override;
  bool IsLocalNetwork() const override;
  int WinningPlayer() const override;
  bool IsLeadingMachine(uint32_t machine) const override;
  int LeaderboardID() const override;
  int PublicID() const override;
  void AuthenticationData(BinStream& out, const User* user) const override;
  bool AuthenticateJoin(BinStream& in, int& reason) const override;

  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  bool HasSyncPermission() const override;
  void OnSynchronized(uint32_t mask) override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  static constexpr float kNoSongLimit = std::numeric_limits<float>::max();

  /// Marks the mirror dirty, if this console writes it.
  void MirrorChange();
  int& PracticeSectionAt(int which);
  void OnLoadAllChars(DataArray* msg);
  void OnGetSectionBounds(DataArray* msg);
  void OnGetSectionBoundsTick(DataArray* msg);
  DataNode HandleSessionMessage(DataArray* msg);
  int OnNewRemotePlayer(const NewRemotePlayerMsg& msg);
  int OnRemotePlayerLeft(const RemotePlayerLeftMsg& msg);

  std::unique_ptr<PlayerTrackConfigList> mTrackConfigs;
  bool mJoiningAllowed = false;
  int mRandomSeed = 0;  ///< Makes every console pick the same characters.
  int mJukeboxBand = -1;
  bool mActiveRoster = false;
  std::unique_ptr<Providers> mProviders;
  Symbol mVenue;
  float mSongLimitMs = kNoSongLimit;
  Symbol mCoopIntroCategory;
  int mUnavailablePlayer = -1;
  std::array<int, 2> mPracticeSections{-1, -1};  ///< The first and the last.
  int mPracticeSpeed = 0;
  bool mPracticeMode = false;
};

extern GameConfig* TheGameConfig;
