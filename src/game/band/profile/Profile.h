#pragma once

#include <array>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "engine/obj/MsgSource.h"
#include "engine/os/user/OnlineID.h"
#include "engine/system/DateTime.h"
#include "engine/system/VtGuid.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/profile/PendingBattleScore.h"
#include "game/band/profile/ProfileSaveState.h"
#include "game/band/profile/SongStatus.h"

class CharData;
class DuviData;
class Profile;
class RemoteDuviData;
class TourCharLocal;
class TourDuvi;
class TourDuviLocal;
class User;

/// The profile has been loaded, saved or emptied.
struct ProfileChangedMsg : Message {
  static constexpr char kType[] = "profile_changed_msg";
  using Message::Message;
  explicit ProfileChangedMsg(Profile* profile);
  Profile* GetProfile() const;
};

/// How far the online service has told a band's battle news.
struct DaziNewsCreds {
  VtGuid band;
  DateTime timestamp;
  String cookies;
};

/// All that is saved of a player: characters, bands, results and unlocks. The profile manager owns
/// it for the whole run; it is emptied and loaded again, never replaced.
class Profile : public MsgSource {
 public:
  explicit Profile(int pad);
  ~Profile() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  int GetPadNum() const { return mPad; }
  /// The user on its pad, or -1.
  int GetPlayerNum() const;
  /// Every profile here is in use from the start.
  bool IsActive() const { return true; }
  /// Tells the screens that it is in use, so that an AutoloadScreen loads it if need be.
  void Activate() const;
  GameplayOptions& Options() { return mOptions; }

  // Saving

  void Save(BinStream& out) override;
  /// A stream that fails leaves the profile empty.
  void Load(BinStream& in) override;
  ProfileSaveState GetSaveState() const { return mSaveState; }
  void SetSaveState(ProfileSaveState state);
  bool HasValidSaveData() const {
    return mSaveState == kSaveStateValid || mSaveState == kSaveStateValidNoSave;
  }
  bool IsUnsaved() const;
  bool HasSomethingToUpload() const;
  void SaveLoadComplete(ProfileSaveState state);
  /// Keeps the high scores, the options and what belongs to the online service.
  void DeleteAll();
  /// It was played with saving switched off or with all songs unlocked.
  bool HasCheated() const { return mCheated; }
  void MarkSaveDataAsCheated() { mCheated = true; }

  // Characters

  const std::vector<std::shared_ptr<TourCharLocal>>& GetAllChars() const { return mChars; }
  int NumChars() const { return static_cast<int>(mChars.size()); }
  bool HasChar(const CharData* character) const;
  TourCharLocal* GetCharFromGuid(const VtGuid& guid) const;
  /// Those that no local player is using.
  std::vector<TourCharLocal*> GetAvailableCharList() const;
  /// The limit is the caller's to check.
  void AddNewChar(std::shared_ptr<TourCharLocal> character);
  /// Case is ignored.
  bool IsCharNameUnique(std::string_view name) const;
  /// Also takes it out of its bands.
  void DeleteChar(VtGuid guid);
  void ResyncCharName(const CharData* character, bool unchecked);

  // Its own bands, and its copies of others in which its characters play

  int NumBands() const { return static_cast<int>(mBands.size()); }
  /// Null for an index outside the list.
  TourDuviLocal* GetDuvi(int index) const;
  bool OwnsDuvi(const TourDuvi* band) const;
  bool IsDuviNameUnique(std::string_view name) const;
  void AddNewDuvi(std::unique_ptr<TourDuviLocal> band);
  /// Its own band, or else its copy.
  void DeleteDuvi(VtGuid guid);
  /// Its own first.
  std::vector<DuviData*> FindAllBands() const;
  std::vector<DuviData*> FindAllBandsForCharacterGuid(const VtGuid& character) const;
  void RemoveCharFromDuvi(VtGuid character, VtGuid band);
  RemoteDuviData* GetRemoteDuvi(const VtGuid& guid) const;
  /// Makes room by dropping the oldest copies, saved ones first.
  void AddNewRemoteDuvi(std::unique_ptr<RemoteDuviData> copy);
  void DeleteRemoteDuvi(const RemoteDuviData* copy);
  void ResyncDuviName(const TourDuviLocal* band);

  // Results and unlocks

  void UpdateSoloScore(Symbol song, TrackType part, Difficulty difficulty, int score);
  /// Returns whether it was a new best.
  bool RecordHighScore(Symbol song, int stars, int score);
  /// For a part, the best alone; for kTrackNone, the best of any performance. The song "career"
  /// stands for a part's total over the disc's songs.
  int GetSongHighScore(Symbol song, TrackType part) const;
  bool IsSongUnlocked(Symbol song) const;
  void UnlockSong(Symbol song);
  bool IsModifierUnlocked(Symbol modifier) const { return mModifiers.contains(modifier); }
  void UnlockModifier(Symbol modifier) { mChanged |= mModifiers.insert(modifier).second; }
  bool IsLessonComplete(Symbol lesson) const;
  void SetLessonComplete(Symbol lesson);
  bool IsBeatComplete(Symbol beat, int number) const;
  void SetBeatComplete(Symbol beat, int number);

  // For the online service

  /// For each login, and once the profile is loaded. An account that is not the last one's is sent
  /// everything again; the service keeps only what is better.
  void CatchUpWithService();
  /// Sends it the scores that it lacks.
  void UpdateLeaderboards();
  void SetPendingBattleScore(int battleID, int score, int stars, const VtGuid& band);
  /// Empty for a band that has had no news.
  DateTime GetDaziNewsTimestamp(const VtGuid& band) const;
  String GetDaziNewsCookies(const VtGuid& band) const;
  /// A new band takes the place of the one whose news is oldest.
  void SetDaziNewsCreds(const VtGuid& band, const DateTime& time, std::string_view cookies);
  void SetDaziNewsCredsCookiesOnly(const VtGuid& band, std::string_view cookies);
  void SetComebackTarget(const User* user);
  bool IsComebackTarget(const User* user) const;
  int GetUploadFriendsToken() const { return mUploadFriendsToken; }
  void SetUploadFriendsToken(int token) { mUploadFriendsToken = token; }

 private:
  struct BeatData {
    Symbol name;
    int number = 0;

    bool operator==(const BeatData&) const = default;
  };

  /// Whether the copy has a character of this profile other than `character`.
  bool HasAdditionalMembersFromProfile(const RemoteDuviData& copy, const VtGuid& character) const;
  /// Drops a copy that the profile has no other reason to keep.
  void LeaveRemoteDuvi(RemoteDuviData& copy, const VtGuid& character);
  /// The saved copies come first, whatever the name says: they are the first to be dropped.
  void SortDirtyRemoteBandsToFront();
  /// -1 for none.
  int NewsSlotOf(const VtGuid& band) const;
  void LoadCharsAndBands(BinStream& in, int version);
  void LoadProgress(BinStream& in, int version);
  void LoadOnlineState(BinStream& in, int version);

  int mPad = -1;
  ProfileSaveState mSaveState = kSaveStateNone;
  bool mChanged = false;
  bool mCheated = false;

  std::vector<std::shared_ptr<TourCharLocal>> mChars;
  std::vector<std::unique_ptr<TourDuviLocal>> mBands;
  std::vector<std::unique_ptr<RemoteDuviData>> mRemoteBands;

  SoloSongStatusMgr mSoloResults;
  HighScoreSongStatusMgr mHighScores;
  std::vector<Symbol> mLessons;
  std::vector<BeatData> mBeats;
  std::vector<Symbol> mSongs;
  std::set<Symbol> mModifiers;
  GameplayOptions mOptions;

  PendingBattleScore mPendingBattle;
  std::array<DaziNewsCreds, 16> mNews;
  std::optional<OnlineID> mComebackTarget;
  int mUploadFriendsToken = 0;
  /// To which account all belongs that says what the service has taken; see Server::GetAccount.
  String mServiceAccount;
  std::array<std::vector<Symbol>, 4> mReservedLists;  ///< Read and written back, and no more.
};
