#pragma once

#include <memory>
#include <optional>

#include "game/hud/meters/TrackInstrument.h"
#include "game/hud/track/TrackConfig.h"
#include "game/hud/track/TrackInterface.h"

class DuviUser;
class GameplayOptions;
class Player;
class RndDir;

/// The game's side of one player's note track: it answers for the player, and passes the player's
/// crowd rating and streak on to the track's scene. The track panel owns it and gives it its scene.
class Track : public TrackInterface {
 public:
  OBJ_CLASS_NAME("Track")

  Track(int player, Symbol type) : mConfig(player, type) {}

  /// What neither the track nor its script type takes goes to the scene.
  DataNode Handle(DataArray* msg, bool warn) override;

  using Vtn::Object::Load;
  virtual void Load() {}
  virtual void Unload() {}
  virtual bool IsLoaded() const { return true; }
  virtual void FinishLoad() {}
  virtual void Draw() {}
  virtual void Poll(float ms);
  /// Play starts again from that time.
  virtual void Jump([[maybe_unused]] float ms) {}
  virtual void SetShowing(bool) {}
  virtual bool Showing() const { return true; }
  virtual void SetSmasherGlowing([[maybe_unused]] int slot, [[maybe_unused]] bool glowing) {}
  virtual void PopSmasher([[maybe_unused]] int slot) {}

  // A vocal track's aids for developers.
  virtual void TogglePhonemeFeedback() {}
  virtual void ToggleScoreDebug() {}
  virtual void ToggleDisplayMode() {}

  virtual void SetDir(RndDir*) {}
  /// Null until SetDir.
  virtual RndDir* GetDir() const = 0;
  /// An object of the scene, or null.
  virtual Vtn::Object* GetObj(Symbol name) const;

  TrackConfig& GetTrackConfig() { return mConfig; }
  const TrackConfig& GetTrackConfig() const { return mConfig; }
  /// Both may be null.
  Player* GetPlayer() const;
  DuviUser* GetDuviUser() const;
  void SetNoOverdrive();

  bool ShouldDisablePopupHelp() const override;
  bool InGame() const override;
  bool HasPlayer() const override { return GetPlayer() != nullptr; }
  bool HasLocalPlayer() const override;
  bool HasNetPlayer() const override;
  bool PlayerDisabled() const override;
  String GetTrackIcon() const override;
  String GetPlayerName() const override;
  String GetUserName() const override;
  int GetPlayerNum() const override { return mConfig.Player(); }
  int GetPlayerDifficulty() const override;
  bool PlayerDisconnected() const override;
  void DTSPopup(bool show) const override;
  int GetDuviMultiplier() const override;
  void PushGameplayOptions(VocalParam param) override;
  bool GetNoBackFromBrink() const override;
  void RefreshPlayerHUD() override;
  bool FailedAtStart() const override;
  bool IsDeployingOverdrive() const override;

 protected:
  /// Null until PushGameplayOptions.
  GameplayOptions* Options() const { return mOptions; }

 private:
  void PollCrowd(const Player& player);
  void PollStreak(const Player& player);

  TrackConfig mConfig;
  GameplayOptions* mOptions = nullptr;

  // As last sent to the scene.
  std::optional<float> mCrowdValue;
  std::optional<CrowdMeterState> mCrowdState;
  int mStreak = 0;
};

/// A vocal track for the type "vocals", and a gem track for any other.
std::unique_ptr<Track> NewTrack(int player, Symbol type);
