#pragma once

#include <vector>

#include "engine/ui/UIPanel.h"
#include "game/hud/meters/TrackInstrument.h"

class RndDir;

/// What a track panel's scene asks of the game, through the panel that owns it.
class TrackPanelInterface : public UIPanel {
 public:
  /// The "winner" of a score-difference meter, where one side leads.
  enum Winner : int { kFirstSideWins = 3, kSecondSideWins = 4 };

  /// From left to right.
  virtual std::vector<TrackInstrument> GetTrackOrder(bool leaveOutVocals) const = 0;
  virtual int GetNumPlayers() const = 0;
  virtual bool InGame() const = 0;
  virtual bool IsGameOver() const = 0;
  virtual bool GetNoCrowdMeter() const = 0;
  virtual int GetGameExcitement() const = 0;
  /// Lets the crowd of the song's recording be heard, or silences it.
  virtual void PushCrowdReaction(bool cheer) = 0;
  /// Whether the band plays against a rival's result.
  virtual bool ShowApplauseMeter() const = 0;
  virtual void SetWinningGlow(int winner, RndDir* first, RndDir* second) const = 0;
  /// The lead, in points, that wins at once.
  virtual int MaxDeltaPoints() const = 0;
  virtual int GetTieWindow() const = 0;
};
