#pragma once

#include <array>
#include <vector>

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"
#include "game/hud/meters/TrackInstrument.h"

class UILabel;

/// Shows who has made a unison phrase or the coda, and what the coda is worth. It lives in the
/// track panel's scene.
class EndingBonus : public RndDir {
 public:
  OBJ_CLASS_NAME("EndingBonusDir")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  /// Before a song. It brings everyone back in, or in practice nobody.
  void Reset();

  // The row of icons

  /// From left to right.
  void SetTrackOrder(std::vector<TrackInstrument> order) { mTrackOrder = std::move(order); }
  /// Leaves the player out of the rows to come.
  void SetDisabled(TrackInstrument instrument, bool disabled) { mDisabled[instrument] = disabled; }
  void SetIconText(TrackInstrument instrument, std::string_view text);
  void PlayerSuccess(TrackInstrument instrument);

  // The coda

  void Start();
  /// Ignored once the bonus has been won.
  void SetScore(int score);
  void Success();
  /// Shows failure shortly after, unless Success comes first.
  void CodaEnd();

  // Unison phrases

  void UnisonStart();
  void UnisonEnd();
  void UnisonSucceed();

 private:
  void OnReset();
  void OnCodaEndScript();
  void SetupEnding();
  void SetupUnison() { SetIconOrder(false); }
  void HideIcons();
  void SetIconOrder(bool includeVocals);
  void ShowScore(int score);

  SceneParts mParts{*this};
  bool mUnisonActive = false;
  int mScore = 0;
  bool mSuccess = false;
  std::vector<TrackInstrument> mTrackOrder;
  std::array<bool, kNumTrackInstruments> mDisabled{};
  std::array<ObjPtr<UILabel>, kNumTrackInstruments> mIconLabels;
  ObjPtr<Task> mCodaEndTask{this};
};
