#pragma once

#include <array>
#include <bitset>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "game/hud/track/TrackConfig.h"
#include "game/track/gems/Gem.h"
#include "game/track/gems/GemRepTemplate.h"
#include "game/track/gems/NowBar.h"

class Player;
class RndDir;
class TrackDir;
struct PlayerState;
struct Transform;

/// Puts one player's chart on a track. It has a Gem for every note, shows those between the two
/// ends of the track, and turns hits and misses into changes of the gems and events of the now bar.
/// Its gem track owns it. A `gem` is the index of a note, and one outside the chart is ignored.
class GemManager {
 public:
  /// Both must outlive every call but the destructor.
  GemManager(const TrackConfig& config, TrackDir* dir);
  GemManager(const GemManager&) = delete;
  ~GemManager();

  /// Builds the gems anew. Notes before `startTick` show nothing.
  void SetupGems(int startTick);
  void UpdateLeftyFlip();
  void Poll(float ms, const PlayerState& state);
  void Jump(float ms);

  // Play

  void Hit(float ms, int gem, int flags);
  /// A swing at nothing, or at the wrong lane.
  void Miss(float ms, int gem, int slot);
  void Pass(int gem);
  void Ignore(int gem);
  void Released(float ms, int gem);
  /// Ends every sustain that is being held.
  void ReleaseHitGems();
  void OnMissPhrase(int phrase);
  void SetInCoda(bool inCoda) { mInCoda = inCoda; }

  // The look of the gems

  /// Hides the gems before that time; a negative time hides all.
  void SetGemsEnabled(float ms);
  Symbol GetTypeForGem(int gem) const;
  /// Gives each gem on the track that is still to be played the type that it should have now.
  void UpdateGemStates();
  /// Takes those gems off the track.
  void ClearGems();
  void HideGems();
  bool IsSpotlightGem(int gem, bool& unison) const;
  bool IsInFill(int tick) const;
  bool InMissedPhrase(int gem) const;
  int GetSlotsForGem(int gem) const;

  // Lanes

  /// The name of the widget that shows a type in a lane. False when there is none.
  bool GetGemWidget(Symbol& name, int slot, Symbol type) const;
  /// Null when the lane has none for the type, or, which is reported, the scene lacks it.
  TrackWidget* FindWidget(int slot, Symbol type) const;
  void EnableSlot(int slot) { SetSlotEnabled(slot, true); }
  void DisableSlot(int slot) { SetSlotEnabled(slot, false); }
  bool SlotEnabled(int slot) const { return !IsTrackSlot(slot) || !mDisabledSlots[slot]; }
  /// Radians about the track's length.
  float SlotRoll(int slot) const { return IsTrackSlot(slot) ? mSlotRolls[slot] : 0; }
  void SetSlotRoll(int slot, float roll);
  /// Where something lies in a lane, rolled as the lane is.
  Transform MakeLaneXfm(int slot, float seconds) const;
  /// Lines the lanes up with the smashers.
  void UpdateSlotPositions();
  TrackDir& Dir() const { return *mDir; }

  // The now bar. A slot of -1 stands for all.

  RndDir* NowBarDir() const;
  Vtn::Object* GetSmasherObj(int slot) const;
  void SetSmasherGlowing(int slot, bool on) { mNowBar.SetSmasherGlowing(slot, on); }
  void PopSmasher(int slot) { mNowBar.PopSmasher(slot); }

 private:
  /// Includes both ends.
  struct TickRange {
    int start = 0;
    int end = 0;
  };

  bool IsGem(int gem) const { return gem >= 0 && gem < static_cast<int>(mGems.size()); }
  std::span<Gem> Window() { return std::span(mGems).subspan(mBegin, mEnd - mBegin); }
  Player* GetPlayer() const;
  bool IsReplacedByFill(const GameGem& note) const;
  bool IsInvisible(int gem) const;
  bool IsTom(int gem) const;
  void SetSlotEnabled(int slot, bool enabled);
  std::optional<float> TakeCrash();

  void MoveWindow(float ms);
  void PollHitGems(float ms);

  TrackDir* mDir;
  const TrackConfig& mConfig;
  GemRepTemplate mTemplate;  ///< Outlives the gems, whose tails use it.
  NowBar mNowBar;
  ObjPtr<RndGroup> mTails;
  DataArrayPtr mGemTypes;  ///< For each lane, the widget of each type.
  float mTailClip;         ///< A held sustain ends this far beyond the now bar.

  std::vector<Gem> mGems;
  int mBegin = 0;  ///< The gems on the track are those from here up to mEnd.
  int mEnd = 0;
  std::deque<int> mHitGems;  ///< Those still on the track, oldest first.
  std::vector<TickRange> mMissedPhrases;
  float mGemsEnabledMs = 0;
  float mBonusBlend = 0;
  bool mInCoda = false;
  std::bitset<kNumTrackSlots> mDisabledSlots;
  std::array<float, kNumTrackSlots> mSlotRolls{};
};
