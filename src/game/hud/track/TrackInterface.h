#pragma once

#include <limits>

#include "engine/obj/Object.h"

class DuviTrack;
enum VocalParam : int;

/// What scenes and players ask of a note track, whatever its instrument. Without a player, every
/// question about one answers false, 0 or the empty text.
class TrackInterface : public virtual Vtn::Object {
 public:
  /// What NextKickNoteMs gives when no kick lies ahead.
  static constexpr float kNoKickNote = std::numeric_limits<float>::max();

  virtual void Init() {}
  /// Null until the track has a scene.
  virtual DuviTrack* GetDuviTrack() const = 0;

  // The player

  virtual bool ShouldDisablePopupHelp() const = 0;
  virtual bool InGame() const = 0;
  virtual bool HasPlayer() const = 0;
  virtual bool HasLocalPlayer() const = 0;
  virtual bool HasNetPlayer() const = 0;
  virtual bool PlayerDisabled() const = 0;
  virtual String GetTrackIcon() const = 0;
  virtual String GetPlayerName() const = 0;
  virtual String GetUserName() const = 0;
  virtual int GetPlayerNum() const = 0;
  virtual int GetPlayerDifficulty() const = 0;
  virtual bool PlayerDisconnected() const = 0;
  /// Shows or hides "deploy to save" for each player who could save a band mate now.
  virtual void DTSPopup(bool show) const = 0;
  virtual int GetDuviMultiplier() const = 0;
  virtual void PushGameplayOptions(VocalParam param) = 0;
  virtual bool GetNoBackFromBrink() const = 0;
  /// Brings the meters up to the player's present streak and energy.
  virtual void RefreshPlayerHUD() = 0;
  virtual bool FailedAtStart() const = 0;
  virtual bool IsDeployingOverdrive() const = 0;
  /// The common phrase can no longer be completed.
  virtual void OnMissPhrase([[maybe_unused]] int phrase) {}

  // Gem tracks

  virtual void SetBonusGems([[maybe_unused]] bool on) {}
  /// Hides the gems before that time; a negative time hides all.
  virtual void SetGemsEnabled([[maybe_unused]] float ms) {}
  virtual void SetGemsEnabledByPlayer() {}
  virtual void UpdateGems() {}
  /// From now.
  virtual float NextKickNoteMs() const { return kNoKickNote; }
  virtual Vtn::Object* GetSmasher([[maybe_unused]] int slot) const { return nullptr; }
  virtual bool Lefty() const { return false; }

  // The vocal track

  virtual bool IsScrolling() const { return true; }
  virtual void SetScreamThresholds(float, float) {}
  virtual bool InTambourinePhrase() const { return false; }
  virtual int IncrementVolume([[maybe_unused]] int step) { return 0; }
  virtual bool IsCurrentVocalParam(VocalParam) const { return false; }
  virtual void SetStaticVocals(bool) {}
};
