#pragma once

#include "engine/ui/PanelDir.h"

class DuviCrowdMeter;
class DuviTrack;
class EndingBonus;

/// The scene of the track panel, which owns it: every player's track, and the band's meters.
class TrackPanelDirBase : public PanelDir {
 public:
  /// Whether so many tracks show that they leave their glows out.
  bool IsReducedDetail() const { return mReducedDetail; }

  virtual void CodaSuccess() {}
  virtual void H2HCodaSuccess(DuviTrack*) {}
  virtual void UnisonEnd() {}
  virtual void DisablePlayer([[maybe_unused]] Symbol instrument,
                             [[maybe_unused]] bool disconnectedAtStart) {}
  virtual void EnablePlayer([[maybe_unused]] Symbol instrument) {}
  virtual EndingBonus* GetEndingBonus() { return nullptr; }
  virtual EndingBonus* GetIndivEndingBonus(DuviTrack*) { return nullptr; }
  virtual DuviCrowdMeter* GetCrowdMeter() { return nullptr; }

 private:
  bool mReducedDetail = false;
};
