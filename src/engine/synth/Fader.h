#pragma once

#include <optional>
#include <vector>

#include "engine/math/Interpolator.h"
#include "engine/obj/Object.h"
#include "engine/system/Timer.h"

class Fader;
class FaderGroup;

/// One running fade, on the wall clock. A member of the Fader that it drives.
class FaderTask {
 public:
  /// Once a frame: advances every fade.
  static void PollAll();

  FaderTask(Fader& fader, float targetDb, float ms);
  FaderTask(const FaderTask&) = delete;
  FaderTask& operator=(const FaderTask&) = delete;
  ~FaderTask();

 private:
  /// Destroys this task when the fade is over.
  void Poll();

  static std::vector<FaderTask*> sTasks;

  Fader& mFader;
  LinearInterpolator mLevel;
  float mTargetDb;
  float mDurationMs;
  Timer mTimer;
};

/// A level in dB that is set at once or faded in a straight line. It changes the volume of every
/// sound whose FaderGroup holds it. Lives in a sound bank, in a group as a local fader, or with
/// whoever made it.
class Fader : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("SynthFader")

  Fader() = default;
  ~Fader() override;

  float GetVal() const { return mLevel; }
  /// Ends any fade.
  void SetVal(float db);

  /// Starts from the present level, which first changes at the next Synth::Poll.
  void DoFade(float targetDb, float ms) { mFade.emplace(*this, targetDb, ms); }
  void CancelFade() { mFade.reset(); }
  bool IsFading() const { return mFade.has_value(); }

  /// Empty unless FaderGroup::AddLocal made this fader.
  Symbol LocalName() const { return mLocalName; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  friend class FaderGroup;
  friend class FaderTask;

  void AddClient(FaderGroup* group) { mClients.push_back(group); }
  void RemoveClient(FaderGroup* group) { std::erase(mClients, group); }
  void UpdateLevel(float db);

  float mLevel = 0.0f;
  std::optional<FaderTask> mFade;
  Symbol mLocalName;
  std::vector<FaderGroup*> mClients;
};
