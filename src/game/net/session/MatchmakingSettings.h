#pragma once

#include <vector>

#include "engine/system/Symbol.h"
#include "game/net/messages/NetPayload.h"
#include "game/net/sync/Synchronizable.h"

class NetSession;

/// The ids of the custom settings.
enum CustomSettingID : int {
  kSettingChannel = 0x10000004,
  // In a search, the places that its players need; in a session, those that are open.
  kSettingDrumPlaces = 0x10000005,
  kSettingVocalPlaces = 0x10000006,
  kSettingGuitarPlaces = 0x10000007,
  kSettingDifficulty = 0x10000008,
  kSettingFirstBandWord = 0x1000000a,  ///< The first of the four words of the band's identity.
};

/// How a session, or a search for one, is described to matchmaking.
class MatchmakingSettings {
 public:
  virtual ~MatchmakingSettings() = default;

  Symbol Mode() const { return mMode; }
  int ModeID() const { return mModeID; }
  virtual void SetMode(Symbol mode, int id);

  bool IsRanked() const { return mRanked; }
  virtual void SetRanked(bool ranked) { mRanked = ranked; }

  virtual void AddCustomSetting(int id, int value) { mCustom.push_back({id, value}); }
  void ClearCustomSettings() { mCustom.clear(); }
  int NumCustomSettings() const { return static_cast<int>(mCustom.size()); }
  int GetCustomID(int index) const { return mCustom[index].id; }
  int GetCustomValue(int index) const { return mCustom[index].value; }
  /// That of the first setting with the id; -1 when there is none.
  int GetCustomValueByID(int id) const;

  void Save(BinStream& out) const;
  void Load(BinStream& in);

 private:
  struct CustomSetting {
    NET_RECORD(CustomSetting, id, value)
    int id = 0;
    int value = 0;
  };

  Symbol mMode;
  int mModeID = -1;
  bool mRanked = false;
  std::vector<CustomSetting> mCustom;
};

/// The settings of the session, which owns them. The host's are mirrored to the other machines,
/// whose sessions announce "settings_changed".
class SessionSettings : public MatchmakingSettings, public Synchronizable {
 public:
  explicit SessionSettings(NetSession& session);

  /// Keeps the mode's name and the ranked flag.
  void Clear();

  /// A new id alone is not sent until something else changes.
  void SetMode(Symbol mode, int id) override;
  void SetRanked(bool ranked) override;
  void AddCustomSetting(int id, int value) override;

  /// Whether searches may find the session.
  bool IsPublic() const { return mPublic; }
  void SetPublic(bool isPublic);

  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  bool HasSyncPermission() const override;
  void OnSynchronizing(uint32_t mask) override;
  void OnSynchronized(uint32_t mask) override;

 private:
  NetSession& mSession;
  bool mPublic = false;
};

/// The criteria of one search.
class SearchSettings : public MatchmakingSettings {
 public:
  enum SearchType : int { kOrdinary = 0, kRanked = 1, kOwnBand = 2 };

  SearchSettings(int modeID, bool ranked, SearchType type);

  SearchType Type() const { return mSearchType; }

 private:
  SearchType mSearchType = kOrdinary;
};
