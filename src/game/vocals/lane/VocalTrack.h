#pragma once

#include <array>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/track/Track.h"
#include "game/vocals/lane/Lyric.h"
#include "game/vocals/lane/TambourineGemPool.h"

class RndMesh;
class VocalPlayer;
struct VocalPhrase;

/// Fills a singer's lane with lyrics, note tubes, tambourine gems and markers, all copied from
/// prototypes in the lane's scene, and moves the arrow. The track panel owns it.
///
/// On the lane x is time and z is pitch. In the scrolling style everything rides a scroller past
/// x = 0, which is now. In the static style one phrase fills the lane, centred on x = 0, over a
/// preview of the next one's words.
class VocalTrack : public Track {
 public:
  OBJ_CLASS_NAME("VocalTrack")

  VocalTrack(int player, Symbol type);
  ~VocalTrack() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  // Set-up
  void SetDir(RndDir* dir) override;
  VocalTrackDir* Lane() const { return mLane; }
  RndDir* GetDir() const override { return Lane(); }
  DuviTrack* GetDuviTrack() const override { return Lane(); }
  void Init() override;
  /// Shows that player's part, from the phrase that the player is in.
  void Restart(VocalPlayer* player);
  void ClearPlayer() { mPlayer = nullptr; }

  // The style of display
  void SetVocalStyle(VocalStyle style);
  void SetStaticVocals(bool isStatic) override;
  void ToggleDisplayMode() override { SetStaticVocals(IsScrolling()); }
  bool IsScrolling() const override { return mStyle == kVocalStyleScrolling; }
  void ToggleScoreDebug() override;
  void TogglePhonemeFeedback() override { mShowPhonemes = !mShowPhonemes; }

  // The course of a song
  void Poll(float ms) override;
  void RebuildHUD();
  /// Takes the ends of the phrase that begins and of the one after it.
  void OnPhraseComplete(float endMs, float nextEndMs, int lastPoints);
  void HitTambourineGem(int index);
  void MissTambourineGem(int index, bool playSound);
  bool InTambourinePhrase() const override;
  void SetScreamThresholds(float level, float seconds) override;

  // The volume control
  void PushGameplayOptions(VocalParam param) override;
  bool IsCurrentVocalParam(VocalParam param) const override { return param == mVocalParam; }
  /// Returns the new position of the current parameter's slider.
  int IncrementVolume(int step) override;

  /// A pitch outside the lane's range stops at the edge with `clamp`, and else wraps round.
  float PitchToZ(float pitch, bool pitched, bool clamp) const;

 private:
  static constexpr float kDefaultSpanMs = 3000;

  /// Something on the lane, and the time at which it has passed.
  template <class T>
  struct Timed {
    std::unique_ptr<T> object;
    float endMs = 0;
  };
  using TimedMeshes = std::deque<Timed<RndMesh>>;

  /// A stretch of the song.
  struct Window {
    float Length() const { return endMs - startMs; }

    float startMs = 0;
    float endMs = 0;
  };

  /// In the scrolling style, the first of each kind that is not on the lane yet.
  struct Cursors {
    int tubeNote = 0;
    int lyricNote = 0;
    int gem = 0;
    int beat = 0;
    int phrase = 0;
  };

  struct Shout {
    float level = 0;
    float seconds = 0;
  };

  /// Where and when a syllable of the static style appears.
  struct LyricSetupInfo {
    float x = 0;
    float previewX = 0;
    float previewAlpha = 1;
    float previewTick = 0;
    float startTick = 0;  ///< Of its phrase.
    float endTick = 0;
  };

  // VocalTrack.cpp
  const LaneSettings& Settings() const { return mLane->Settings(); }
  std::span<const VocalNote> Notes() const;
  const VocalPhrase* NextPhrase() const;
  bool InUnison(int tick) const;
  /// Whether the note is this singer's to sing.
  bool Shows(const VocalNote& note) const;
  /// On the scroller.
  float ScrollX(float ms) const { return ms / mSpanMs * mWidth; }
  /// With the window stretched over the lane.
  float StaticX(float ms, Window window) const;
  float LaneX(float ms) const { return IsScrolling() ? ScrollX(ms) : StaticX(ms, mPhrase); }
  /// Shows the object in the group and, while the lane scrolls, on the scroller.
  template <class T>
  void AddToLane(T& object, std::string_view group) {
    object.SetShowing(true);
    Attach(object, group);
  }
  void Attach(RndTransformable& object, std::string_view group);
  void UpdateVocalStyle();
  void ShareStyleWithRemoteSingers() const;
  void Measure();
  void RestartLaneAnims();
  void BuildPhrase(float endMs, float nextEndMs);
  void UpdateScrolling(float ms);
  void PollKaraoke(float ms);
  void UpdatePressToTalk(bool on);
  void UpdateSpotlight();
  void ShowScoreDebug(std::string_view format, int points);

  // VocalTrackArrow.cpp
  void UpdatePitchGuide(float ms);
  bool InPhonemePhrase(float ms) const;
  void MoveArrow(float z);
  void PreparePhonemeLine();
  void UpdatePhonemeLine(float ms);

  // VocalTrackTubes.cpp
  /// Returns where it stopped, which is later when a tube runs on.
  int PrepareNoteTubes(int first, int end);
  int EndOfRun(int first) const;
  void AddNoteTube(std::span<const VocalNote> run);
  std::vector<Vector3> TubePoints(std::span<const VocalNote> run, float width) const;
  std::unique_ptr<RndLine> CreateNoteTube(const RndLine& prototype, int numPoints);
  RndLine* FindNoteTube(float endMs) const;
  void InvalidateNoteTubes(float beforeMs);

  // VocalTrackLyrics.cpp
  /// Returns where it stopped, which is later when a syllable is held on.
  int AddLyrics(int firstNote, int endNote);
  void BuildStaticLyrics();
  void SetupKeyframes(Lyric& lyric, const LyricSetupInfo& info) const;
  void ScrollLyrics(int firstNote, int endNote);
  void TrimTube(Lyric& lyric, float length);
  void PollLyrics(float ms);
  std::unique_ptr<RndText> CreateText(bool pitched);
  void ReturnOldestLyric();

  // VocalTrackMarkers.cpp
  void ScrollGems(Window shown);
  void PrepareTambourine();
  void UpdateTambourineGems();
  void FadeInPreviewGems(const VocalPhrase& next);
  bool WantBeatLines(int tick) const;
  void ScrollBeats(Window shown);
  void ScrollPhrases(Window shown);
  void BuildBeatMarkers(Window window, bool preview);
  void AddMarker(std::string_view prototype, float ms, float x);
  bool MasksVisible() const;
  bool FitsShout(Window window) const;
  void AddScrollingMask(Window window);
  Window StaticMaskWindow() const;
  void BuildMasks();
  void AddMask(std::unique_ptr<RndMesh> mask, float x, float endMs);
  std::unique_ptr<RndMesh> CreateMesh(const RndMesh& prototype);
  void InvalidateTimedMeshes(TimedMeshes& meshes, float beforeMs);

  ObjPtr<VocalTrackDir> mLane{this};
  VocalPlayer* mPlayer = nullptr;
  VocalStyle mStyle = kVocalStyleScrolling;
  VocalParam mVocalParam = kVocalParamNone;
  std::optional<Shout> mShout;  ///< Kept for a player who is attached after the scene has said.
  bool mLyricsOnly = false;     ///< For a band mate on another console.

  float mWidth = 24;
  float mSpanMs = kDefaultSpanMs;  ///< The time that the width shows while scrolling.
  float mBottomZ = 0;
  float mTopZ = 0;
  float mUnpitchedZ = 0;

  Window mPhrase;
  float mNextPhraseEndMs = 0;
  Cursors mCursors;
  int mPhonemePoint = 0;

  // Oldest first
  std::deque<Lyric> mLyrics;
  std::deque<Timed<RndLine>> mTubes;
  TimedMeshes mMarkers;
  TimedMeshes mMasks;
  TambourineGemPool mGems;

  // Hidden, for use again
  std::array<std::vector<std::unique_ptr<RndText>>, 2> mTextPool;  ///< Unpitched, and pitched.
  std::map<int, std::vector<std::unique_ptr<RndLine>>> mTubePool;  ///< By their number of points.
  std::vector<std::unique_ptr<RndMesh>> mMeshPool;

  bool mPressToTalkShown = false;
  bool mSpotlightShown = true;  ///< So that the first frame puts it out.
  bool mShowScoreDebug = false;
  bool mShowPhonemes = false;
};
