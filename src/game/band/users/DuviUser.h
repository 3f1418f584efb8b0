#pragma once

#include <memory>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/os/user/User.h"
#include "game/band/users/NetUIState.h"
#include "game/band/users/Slot.h"

class CharData;
class GameplayOptions;
class Player;
class TourCharLocal;
class Track;

/// One of the four members that a band can have, on this machine or another: its part, difficulty,
/// controller and character. The user manager owns it and keeps its slot. The setters tell the
/// session, which mirrors the change; a value out of range changes nothing.
class DuviUser : public User {
 public:
  /// The parts of a user that SyncSave and SyncLoad carry.
  enum SyncMask : uint32_t {
    kSyncSettings = 0x0000ffff,
    kSyncChar = 0x00ff0000,
    kSyncCharName = 0x0f000000,
    kSyncWinDiff = 0xf0000000,
    kSyncAll = 0xffffffff,
  };

  OBJ_CLASS_NAME("DuviUser")
  explicit DuviUser(int userNum);
  ~DuviUser() override;

  /// Also gives up the slot.
  void Reset() override;

  Difficulty GetDifficulty() const { return mDifficulty; }
  Symbol GetDifficultySym() const { return DifficultyToSym(mDifficulty); }
  void SetDifficulty(Difficulty difficulty);
  void SetDifficulty(Symbol name) { SetDifficulty(SymToDifficulty(name)); }

  TrackType GetTrackType() const { return mTrackType; }
  Symbol GetTrackSym() const { return TrackTypeToSym(mTrackType); }
  void SetTrackType(TrackType type);
  void SetTrackType(Symbol name) { SetTrackType(SymToTrackType(name)); }

  /// What the user joined with; see ConnectedControllerType for what is plugged in now.
  ControllerType GetControllerType() const { return mControllerType; }
  Symbol GetControllerSym() const { return ControllerTypeToSym(mControllerType); }
  void SetControllerType(ControllerType type);
  void SetControllerType(Symbol name) { SetControllerType(SymToControllerType(name)); }

  NetUIState GetNetUIState() const { return mNetUIState; }
  void SetNetUIState(NetUIState state);
  bool NetSynchronized() const { return mNetUIState == kNetUIEnabled; }

  bool HasChar() const { return mChar != nullptr; }
  CharData* GetChar() const { return mChar.get(); }
  /// Null unless the character is the user's own.
  TourCharLocal* GetCharLocal() const;
  /// The user shares it from then on.
  void SetChar(CharData* character, bool notify);
  void UpdateRemoteChar(DataArray* description);
  void UpdateCharWinDiff() { UpdateData(kSyncWinDiff); }

  const String& GetUserName() const { return UserName(); }
  String IntroName() const;
  String CharacterName() const;

  /// kNoSlot when the user does not take part.
  int GetSlot() const;
  bool IsParticipating() const { return GetSlot() != kNoSlot; }
  bool IsLocalPlayer() const;
  bool IsJoypadConnected() const;
  ControllerType ConnectedControllerType() const;
  bool CanSaveData() const;
  bool CanGetAchievements() const { return CanSaveData(); }
  bool HasAsFriend(DuviUser*) const { return true; }
  /// The profile's, or else the user's own; never null.
  GameplayOptions* GetGameplayOptions();

  // Null outside a song. The band and the track panel own them.
  Player* GetPlayer() const { return mPlayer; }
  void SetPlayer(Player* player) { mPlayer = player; }
  /// The same for scripts.
  Vtn::Object* PlayerObject() const;
  Track* GetTrack() const { return mTrack; }
  void SetTrack(Track* track) { mTrack = track; }

  bool IsAutoplay() const { return mAutoplay; }
  void SetAutoplay(bool autoplay) { mAutoplay = autoplay; }
  /// Whether the user joined as a singer, so that the pad is locked to that.
  bool IsWiiRemoteController() const { return mVocalPadLocked; }
  void SetVocalPadLocked(bool locked) { mVocalPadLocked = locked; }
  bool IsPadSwapPending() const { return mPadSwapPending; }
  void SetPadSwapPending(bool pending) { mPadSwapPending = pending; }

  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  /// Tells the session, if it holds this user.
  void UpdateData(uint32_t mask);
  void SaveChar(BinStream& out) const;
  std::vector<uint8_t> CharRecord() const;
  void LoadSettings(BinStream& in);
  void LoadChar(BinStream& in);
  void ReadChar(BinStream& in);

  Difficulty mDifficulty = DefaultDifficulty();
  TrackType mTrackType = kTrackNone;
  ControllerType mControllerType = kControllerNone;
  std::shared_ptr<CharData> mChar;
  std::unique_ptr<GameplayOptions> mOwnOptions;
  NetUIState mNetUIState = kNetUIEnabled;
  bool mAutoplay = false;
  Symbol mPreviousAward;
  Track* mTrack = nullptr;
  Player* mPlayer = nullptr;
  bool mVocalPadLocked = false;
  bool mPadSwapPending = false;
};
