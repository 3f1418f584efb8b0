#pragma once

#include <array>
#include <bitset>
#include <vector>

#include "engine/math/Color.h"
#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"
#include "game/hud/meters/TrackInstrument.h"

class CrowdMeterIcon;
class EventTrigger;
class RndGroup;
class RndMat;
class RndMatAnim;

/// Shows how the band and each player stand with the crowd. It lives in the track panel's scene.
///
/// A player's slot animation places the icon: frames 0 to 1 run along the meter, and the frames
/// from 2 on are places at the top, where those who have peaked queue in the order of arrival.
class DuviCrowdMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("DuviCrowdMeterDir")

  DuviCrowdMeter();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void Poll() override;

  /// Finds the scene's objects and empties the queue at the top.
  void Reset();
  /// Hides the meter for good.
  void Disable();
  /// It has been reset, and not disabled.
  bool IsUsable() const { return !mDisabled && !mIcons.empty(); }

  // The band

  void SetCrowd(float rating);
  void UpdateExcitement();
  void SetMaxed(bool maxed) { mMaxed = maxed; }
  /// The rating from which a player counts as at the top. It may be lower while somebody is there.
  float GetPeakValue() const;
  void ShowPeakArrow(bool show);

  // The players

  /// May be null.
  CrowdMeterIcon* GetIcon(TrackInstrument instrument) const;
  /// 0 is the lose level and 1 the top.
  void SetVal(TrackInstrument instrument, float rating) { mRatings[instrument] = rating; }
  void SetPlayerIconState(TrackInstrument instrument, CrowdMeterState state);
  void Deploy(TrackInstrument instrument);
  void StopDeploy(TrackInstrument instrument);
  void EnablePlayer(TrackInstrument instrument);
  void DisablePlayer(TrackInstrument instrument);

 private:
  static constexpr int kNumLevels = 5;

  template <TrackInstrument kInstrument>
  ObjPtr<RndGroup>& SlotAnim() {
    return mSlotAnims[kInstrument];
  }
  template <TrackInstrument kInstrument>
  float& Rating() {
    return mRatings[kInstrument];
  }
  template <void (DuviCrowdMeter::*kOperation)(TrackInstrument)>
  void OnPlayer(Symbol instrument) {
    (this->*kOperation)(GetTrackInstrument(instrument));
  }
  void OnSetVal(DataArray* msg);
  void OnShowWorstCase();

  void FindObjects();
  void SetGroupFrame(TrackInstrument instrument, float frame);
  void SlideIcon(TrackInstrument instrument, float threshold);
  void MoveQueuedIcons();
  void SortIcons();

  SceneParts mParts{*this};
  ObjVector<ObjPtr<RndGroup>> mSlotAnims{this};  ///< One for each instrument.
  ObjVector<ObjPtr<CrowdMeterIcon>> mIcons{this};
  std::array<float, kNumTrackInstruments> mRatings{};
  std::bitset<kNumTrackInstruments> mPlayersDisabled;
  std::vector<TrackInstrument> mPeakQueue;
  float mPeakValue = 1;
  int mDeployCount = 0;
  bool mMaxed = false;
  bool mDisabled = false;
  std::vector<Vtn::Color> mLevelColors{kNumLevels, Vtn::Color{0, 0, 0, 1}};
  size_t mExcitement = 2;

  ObjPtr<EventTrigger> mDeployTrig{this};
  ObjPtr<EventTrigger> mStopDeployTrig{this};
  ObjPtr<EventTrigger> mDisabledStartTrig{this};
  ObjPtr<EventTrigger> mDisabledStopTrig{this};
  ObjPtr<EventTrigger> mShowPeakArrowTrig{this};
  ObjPtr<EventTrigger> mHidePeakArrowTrig{this};
  ObjPtr<RndMat> mMeterMat{this};
  ObjPtr<RndMatAnim> mMeterAnim{this};

  // For scripts.
  std::vector<Symbol> mDisabledList;
  float mValue = 0;
};
