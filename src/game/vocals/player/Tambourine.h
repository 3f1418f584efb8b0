#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/system/Symbol.h"
#include "game/vocals/player/StrikeDetector.h"
#include "game/vocals/player/VocalRules.h"

class DataArray;
class Fader;
class Sequence;
class VocalPlayer;
struct VocalPhrase;

/// What a singer does where the chart has gems instead of words: judges the strikes, and lets the
/// song's tambourine sound while they come in time. A run of such phrases is a section, which
/// counts as a solo. A vocal player owns it.
class Tambourine {
 public:
  Tambourine(VocalPlayer& player, const VocalRules::Tambourine& rules);
  ~Tambourine();

  // The chart

  void PostLoad();
  /// As ticks.
  std::span<const int> Gems() const { return mGems; }
  int WindowTicks() const { return mRules.windowTicks; }
  int BasePoints() const { return mBasePoints; }
  int BaseBonus() const { return mBaseBonus; }

  // Sections

  bool InSection() const { return mSection.gems > 0; }
  /// For whoever plays, and from the moment that they do.
  void ShowSolo() const;
  /// Opens or closes a section, as the phrase asks.
  void BeginPhrase(const VocalPhrase* phrase);
  /// A section that is cut short earns no bonus.
  void Reset();

  // Judging

  bool HasGemToJudge() const;
  void Poll(float ms);
  void Swing(int tick);
  bool IsSucceeding() const { return mSucceeding; }

  // What the singer's own console says

  void OnRemoteSucceeding(bool succeeding, int percentage);
  void OnRemoteSectionEnd(int percentage, int gems);

  // The chart's cues

  void OnMidiParser(DataArray* msg);
  /// The tambourine plays by the chart, and is heard for as long as the singer keeps up with it.
  void Play(Symbol kind);
  void Silence();

 private:
  struct Section {
    int gems = 0;  ///< 0 between sections.
    int hits = 0;
  };

  void ComputeBasePoints();
  int CountGems(int startTick, int endTick) const;

  void OpenSection(const VocalPhrase* first);
  void CloseSection();
  void EndSection(int percentage, int gems);
  int Percentage() const;

  /// Gems pass a singer who has failed, and strikes count for nothing.
  bool IsPlaying() const;
  void Listen(float ms);
  /// These two use up the next gem.
  void Succeed();
  void Fail(bool struck);
  void LoseBeat();
  void ShowGemResult(bool hit, bool struck);
  void EndMissedRun();

  VocalPlayer& mPlayer;
  VocalRules::Tambourine mRules;
  std::vector<int> mGems;  ///< Without those of the other singer's turns.
  int mBasePoints = 0;
  int mBaseBonus = 0;

  int mNextGem = 0;
  Section mSection;
  bool mSucceeding = true;
  int mMissedInARow = 0;
  StrikeDetector mMicStrikes;
  StrikeDetector mMotionStrikes;

  std::unique_ptr<Fader> mFader;
  std::unique_ptr<Sequence> mPercussion;
};
