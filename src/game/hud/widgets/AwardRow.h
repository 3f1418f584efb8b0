#pragma once

#include "engine/obj/ObjPtr.h"

class DuviLabel;
class RndAnimatable;
class RndGroup;
class Sequence;

/// One row of an EventCompleteDir, which owns it: the objects that present an award, what they say,
/// and when. The row enters, its text counts up, and then a "moment" may follow, which succeeds or
/// fails and changes the text again.
///
/// Texts are already localized. One that counts has a %s for the number.
class AwardRow {
 public:
  /// As the end of a count: there is nothing to count.
  static constexpr int kNoCount = -1;

  /// How long the steps take, in seconds.
  struct Pace {
    float anim = 0.5f;
    float count = 0.5f;
    float moment = 1;
  };

  explicit AwardRow(Vtn::Object* owner);

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  void Save(BinStream& out) const;
  /// Leaves the row inactive and without a moment, whatever the record says.
  void Load(BinStream& in, int rev);

  bool Active() const { return mActive; }
  /// Makes the row active.
  void Fill(std::string_view iconText, std::string_view text, Sequence* sfx, int start, int end);
  void SetMoment(Symbol name, std::string_view text, int end, Sequence* sfx, bool success);

  // Times are UI seconds.

  /// Schedules the steps from `start` on, and starts the animations with their delays.
  void Stage(float now, float start, const Pace& pace);
  float EndTime() const { return mTimes.end; }
  void Poll(float now, const Pace& pace);
  void Skip();

 private:
  /// Scene records and scripts use these numbers.
  enum MomentState : int { kNoMoment = 0, kSuccess = 1, kFailure = 2 };

  struct Times {
    float anim = 0;
    float text = 0;
    float moment = 0;
    float momentText = 0;
    float end = 0;
  };

  RndGroup* MomentGroup() const;
  /// Returns whether the text is going to count.
  bool StageText();
  void StageMoment(float now, const Pace& pace);
  void StartText(float countSeconds);
  void StartMomentText(float countSeconds);
  void CountOrShow(int from, int to, float seconds, const String& text);
  void SkipText();

  bool mActive = true;
  ObjPtr<RndAnimatable> mAnim;
  ObjPtr<DuviLabel> mIconLabel;
  String mIconText;
  ObjPtr<DuviLabel> mTextLabel;
  String mText;
  int mTextStart = kNoCount;
  int mTextEnd = kNoCount;
  ObjPtr<Sequence> mSfx;

  MomentState mMomentState = kNoMoment;
  ObjPtr<RndGroup> mSuccessGroup;
  ObjPtr<RndGroup> mFailGroup;
  Symbol mMomentName;
  ObjPtr<DuviLabel> mSuccessLabel;
  ObjPtr<DuviLabel> mFailLabel;
  String mMomentText;
  int mMomentEnd = kNoCount;
  ObjPtr<Sequence> mMomentSfx;

  Times mTimes;
  bool mCountPending = false;
  bool mMomentPending = false;
};
