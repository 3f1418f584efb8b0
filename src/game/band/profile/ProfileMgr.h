#pragma once

#include <array>
#include <span>
#include <vector>

#include "game/band/profile/Profile.h"

class DuviUser;
struct SigninChangedMsg;

/// Owns the machine's one profile, which every pad shares, and the options that hold for everybody.
/// Scripts know it as "profile_mgr". It passes a ProfileChangedMsg on to its sinks.
class ProfileMgr : public MsgSource {
 public:
  /// Makes TheProfileMgr. After the platform manager.
  static void Init();
  static void Terminate();

  ProfileMgr();
  ~ProfileMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  // Finding the profile

  Profile* GetProfileFromPad(int /*pad*/) { return &mProfile; }
  /// Null for no user, or one without a pad.
  Profile* GetProfile(const User* user);
  /// Where the user's results may be recorded: null unless the user is local and signed in.
  Profile* GetSaveData(const DuviUser* user);
  std::vector<Profile*> GetAll() { return {&mProfile}; }
  std::vector<Profile*> GetSignedIn() { return ProfileIf(IsSignedIn()); }
  /// Those of the local users who can earn something, each once.
  std::vector<Profile*> GetUniqueProfiles(bool participantsOnly);
  bool IsPadActive(int /*pad*/) const { return mProfile.IsActive(); }

  // Saving

  bool CanSave() const { return mProfile.GetSaveState() != kSaveStateValidNoSave; }
  /// Those still to be loaded.
  std::vector<Profile*> GetNewlySignedIn();
  std::vector<Profile*> GetShouldAutosave() {
    return ProfileIf(HasUnsavedDataForPad(mProfile.GetPadNum()));
  }
  bool HasUnsavedDataForPad(int pad) const;
  bool HasUnsavedData(int player) const;
  bool NeedsUpload() const { return !mAllSongsUnlocked && mProfile.HasSomethingToUpload(); }
  /// Empties a profile that is marked for it.
  void PurgeOldData();
  void MarkAllSaveDataAsCheated();
  void MarkCheatersForPurge();

  // Characters and bands. What is not found gives null or -1.

  int GetMaxChars() const { return mMaxChars; }
  int GetMaxBands() const { return mMaxBands; }
  int GetMaxRemoteBands() const { return mMaxRemoteBands; }
  bool CanCreateChar(const User* user);
  std::vector<DuviUser*> GetUsersWhoCanOwnCharacters(bool ignoreLimit) const {
    return OwnerIf(ignoreLimit || mProfile.NumChars() < mMaxChars);
  }
  std::vector<DuviUser*> GetUsersWhoCanOwnBands(bool ignoreLimit) const {
    return OwnerIf(ignoreLimit || mProfile.NumBands() < mMaxBands);
  }
  bool CanAnyProfileOwnANewChar() const { return !GetUsersWhoCanOwnCharacters(false).empty(); }
  bool CanAnyProfileOwnANewDuvi() const { return !GetUsersWhoCanOwnBands(false).empty(); }
  /// Whether none of the users plays it.
  static bool IsCharAvailable(const CharData* character, std::span<DuviUser* const> users);
  bool IsCharNameUnique(const User* user, std::string_view name);
  bool IsDuviNameUnique(const User* user, std::string_view name);

  TourCharLocal* FindCharFromGuid(const VtGuid& guid) const;
  Profile* FindCharOwnerFromGuid(const VtGuid& guid) { return LoadedIf(FindCharFromGuid(guid)); }
  Profile* FindDuviOwner(const TourDuvi* band) { return LoadedIf(mProfile.OwnsDuvi(band)); }
  Profile* FindRemoteDuviOwner(const VtGuid& band) {
    return LoadedIf(mProfile.GetRemoteDuvi(band));
  }
  std::vector<TourCharLocal*> FindDuviMembers(const TourDuvi* band) const;
  int FindPlayerNumFromTourchar(const CharData* character) const;
  int FindPlayerNumFromTourDuvi(const TourDuvi* band) const;
  DuviUser* GetUserFromCharData(const CharData* character) const;

  void ResyncCharName(const CharData* character, bool unchecked);
  void ResyncDuviName(const TourDuviLocal* band);
  void ResyncAllBandsAndChars();
  void DeleteCharFromAllProfiles(const VtGuid& character);
  void DeleteDuviFromAllProfiles(const VtGuid& band);
  void RemoveCharFromDuvi(const VtGuid& character, const VtGuid& band);
  /// Makes, refreshes or drops the copy of somebody else's band, as its members require.
  void CacheDuviData(const TourDuvi* band);

  // Unlocked songs

  /// While all are unlocked nothing is saved or uploaded. Returns whether that is news.
  bool UnlockAllSongs() { return !std::exchange(mAllSongsUnlocked, true); }
  void RelockSongs() { mAllSongsUnlocked = false; }
  bool AllSongsUnlocked() const { return mAllSongsUnlocked; }
  bool IsSongUnlocked(Symbol song) const;
  /// For all who are playing.
  void UnlockSong(Symbol song);

  // The global options

  void SaveGlobalOptions(BinStream& out);
  /// A record that is too new, or damaged, fails the stream and changes nothing.
  void LoadGlobalOptions(BinStream& in);
  int GetGlobalOptionsSize() const;
  ProfileSaveState GetGlobalOptionsSaveState() const { return mOptionsSaveState; }
  void SetGlobalOptionsSaveState(ProfileSaveState state);
  bool GlobalOptionsNeedsSave() const;
  /// Applies them to the sound, the picture and the song being played.
  void PushAllOptions();

  /// The positions of a volume slider are from 0 to one less than this.
  static int GetSliderStepCount();
  static float SliderIxToDb(int position);
  static float SliderIxToRatio(int position);

  int GetFxVolume() const { return mOptions.fxVolume; }
  int GetVocalCueVolume() const { return mOptions.vocalCueVolume; }
  float GetBackgroundVolumeDb() const { return SliderIxToDb(mOptions.backgroundVolume); }
  float GetForegroundVolumeDb() const { return SliderIxToDb(mOptions.foregroundVolume); }
  float GetFxVolumeDb() const { return SliderIxToDb(mOptions.fxVolume); }
  float GetCrowdVolumeDb() const { return SliderIxToDb(mOptions.crowdVolume); }
  float GetVocalCueVolumeDb() const { return SliderIxToDb(mOptions.vocalCueVolume); }
  void SetBackgroundVolume(int position) { SetAndPush(mOptions.backgroundVolume, position); }
  void SetForegroundVolume(int position) { SetAndPush(mOptions.foregroundVolume, position); }
  void SetFxVolume(int position) { SetAndPush(mOptions.fxVolume, position); }
  void SetCrowdVolume(int position) { SetAndPush(mOptions.crowdVolume, position); }
  void SetVocalCueVolume(int position);
  void SetBassBoost(bool on) { SetAndPush(mOptions.bassBoost, on); }
  void SetDolby(bool on) { SetAndPush(mOptions.dolby, on); }
  bool GetMono() const { return mOptions.mono; }
  void SetMono(bool on) { SetAndPush(mOptions.mono, on); }
  void SetOverscan(bool on);
  void SetSyncPresetIx(int preset);
  const String& GetUsername() const { return mOptions.username; }
  void SetUsername(std::string_view name);
  bool GetPlayedBefore(int controllerType) const;
  void SetPlayedBefore(int controllerType);

  // Lag, in milliseconds. The excess is what calibration finds beyond an ordinary set-up.

  /// How late that kind of controller reports; 0 for the pad -1.
  static float GetPadExtraLag(int pad);
  /// Added to the time of a player's input. Takes the player's pad, or -1.
  float GetSyncOffset(int pad) const;
  float GetSyncOffsetRaw() const { return mOptions.syncOffsetRaw; }
  void SetSyncOffsetRaw(float ms);
  /// Taken from the song's clock to give the clock of what is shown.
  float GetSongToTaskMgrMs() const;
  float GetSongToTaskMgrMsRaw() const { return mOptions.songToTaskRaw; }
  void SetSongToTaskMgrMsRaw(float ms);
  float GetExcessVideoLag() const;
  void SetExcessVideoLag(float ms);
  float GetExcessAudioLag() const;
  void SetExcessAudioLag(float ms);
  float GetExcessAudioLagNeutral(int pad) const { return kBaseAudioLag + GetPadExtraLag(pad); }
  float GetExcessVideoLagNeutral(int pad) const { return kBaseVideoLag + GetPadExtraLag(pad); }

  /// The options that go with the user's place in the band; null when the user's own apply.
  GameplayOptions* GetGameplayOptionsFromUser(const DuviUser* user);
  /// Apply a singer's options to the microphone.
  void UpdateVocalVolue(int player);
  void UpdateMicGain(int player);

 private:
  static constexpr float kBaseAudioLag = 0;
  static constexpr float kBaseVideoLag = 29;

  struct GlobalOptions {
    bool mono = false;
    float syncOffsetRaw = -kBaseVideoLag;
    float songToTaskRaw = kBaseAudioLag + kBaseVideoLag;
    int backgroundVolume = 11;
    int foregroundVolume = 11;
    int fxVolume = 11;
    int vocalCueVolume = 11;
    int crowdVolume = 11;
    bool bassBoost = false;
    bool dolby = false;
    bool overscan = false;
    int syncPreset = 0;
    std::array<bool, 4> playedBefore{};  ///< By ControllerType.
    String username;
  };
  /// Two each for guitars, drums and vocals, in that order.
  using SlotOptions = std::array<GameplayOptions, 6>;

  bool IsSignedIn() const;
  std::vector<Profile*> ProfileIf(bool test) { return test ? GetAll() : std::vector<Profile*>(); }
  Profile* LoadedIf(bool test) { return test && mProfile.HasValidSaveData() ? &mProfile : nullptr; }
  std::vector<DuviUser*> OwnerIf(bool test) const;
  bool OnServerStatusChanged();
  bool OnSigninChanged(const SigninChangedMsg& msg);
  DataNode HandleOption(DataArray* msg);

  template <class T>
  void SetAndPush(T& option, T value) {
    option = value;
    mOptionsChanged = true;
    PushAllOptions();
  }
  void PushToSynth() const;

  Profile mProfile{0};
  bool mAllSongsUnlocked = false;
  int mMaxChars = 0;
  int mMaxBands = 0;
  int mMaxRemoteBands = 0;

  GlobalOptions mOptions;
  SlotOptions mSlotOptions;
  ProfileSaveState mOptionsSaveState = kSaveStateNone;
  bool mOptionsChanged = false;
};

extern ProfileMgr* TheProfileMgr;
