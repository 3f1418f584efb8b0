#pragma once

#include "engine/obj/ObjPtr.h"
#include "game/track/Track.h"
#include "game/track/gems/PlayerState.h"

class FillInfo;
class GemManager;
class GemTrackDir;
struct FillExtent;

/// The track of a guitarist, bassist or drummer. It passes its player's hits and misses to the gem
/// manager and the scene, and lays out all else that scrolls: bar lines, fills, solos and finish
/// lines. Until it has a scene it ignores every event.
class GemTrack : public Track {
 public:
  OBJ_CLASS_NAME("GemTrack")

  GemTrack(int player, Symbol type);
  ~GemTrack() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Takes a GemTrackDir, enters and shows it, and calls Init.
  void SetDir(RndDir* dir) override;
  RndDir* GetDir() const override;
  GemTrackDir* GetTrackDir() const { return mDir; }
  DuviTrack* GetDuviTrack() const override;
  GemManager* GetGemManager() const { return mGemManager.get(); }

  void Init() override;
  void HandleNewSong();
  void Poll(float ms) override;
  void Jump(float ms) override;
  bool Lefty() const override { return GetTrackConfig().IsLefty(); }
  /// Takes the player's handedness anew.
  virtual void UpdateLeftyFlip();

  // What the player does. `gem` is an index into the chart track's gems.

  void See(float ms, int gem);
  void Hit(float ms, int gem, int flags);
  void Miss(float ms, int gem, int slot);
  void Pass(int gem);
  void Ignore(int gem);
  void ReleaseGem(float ms, int gem);
  void SetFretButtonPressed(int slot, bool down) { SetSmasherGlowing(slot, down); }
  void SetPlayerState(const PlayerState& state) { mPlayerState = state; }
  void SetInCoda(bool inCoda);
  void OnMissPhrase(int phrase) override;
  void UpdateEffects(int effect);

  // Gems and lanes

  void SetGemsEnabled(float ms) override;
  void SetGemsEnabledByPlayer() override;
  void SetBonusGems(bool on) override;
  void UpdateGems() override;
  void EnableSlot(int slot) { SetSlotEnabled(slot, true); }
  void DisableSlot(int slot) { SetSlotEnabled(slot, false); }
  float NextKickNoteMs() const override;
  Vtn::Object* GetSmasher(int slot) const override;
  /// A slot of -1 stands for all.
  void SetSmasherGlowing(int slot, bool glowing) override;
  void PopSmasher(int slot) override;

  // Fills and bar lines

  /// Takes the fills off the track while the player is deploying.
  void UpdateFills();
  /// Takes the crash off the track that closes the fill ending there.
  void RemoveCrash(int tick);
  /// Has the next poll draw a fill even though it began before the far end of the track.
  void ResetFills(bool reset) { mResetFills = reset; }
  /// Has the next poll lay out the whole visible track.
  void RebuildBeats();

 private:
  /// The gem manager uses the scene, which may be deleted first.
  bool HasScene() const { return mDir && mGemManager; }
  void ReadLefty();
  bool IsKick(int gem) const;
  void SetSlotEnabled(int slot, bool enabled);

  void RebuildBeatsAt(float ms);
  void LayOutTo(int topTick);
  void LayOutStep(int tick);
  void DrawBarLine(int tick);
  void DrawFill(const FillInfo* fills, int tick, int step);
  void DrawFillLanes(const FillExtent& fill, int lanes);
  void RestartFillEffects(bool drumFill);
  void DrawSolo(int tick);
  void DrawFinishLines(int tick);
  void AddMarker(std::string_view widgetName, float seconds);

  ObjPtr<GemTrackDir> mDir{this};
  std::unique_ptr<GemManager> mGemManager;
  PlayerState mPlayerState;
  int mLastBeatTick = -1;  ///< How far the track has been laid out.
  bool mResetFills = false;
};
