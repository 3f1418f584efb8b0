#pragma once

#include <cstdint>
#include <vector>

class GemPlayer;
class Player;

/// Follows a band's players through the energy phrases and rewards those who complete one. A phrase
/// that several of them share is a unison, which pays again when all complete it. The band owns it.
class CommonPhraseCapturer {
 public:
  /// A bit for each track of the chart.
  using TrackMask = uint32_t;

  void Reset();

  // What players report

  void HandlePhraseNote(GemPlayer* player, int track, int gem, bool hit);
  void HandleVocalPhrase(Player* player, int track, int phrase, bool hit);
  void Miss(Player* player, int track, int tick);
  void Enabled(Player* player, int track, int tick, bool enabled);

  // The outcomes, which other consoles report too. One that the song cannot have is ignored.

  void LocalHitLastGem(Player* player, int phrase, int track);
  void LocalFail(Player* player, int phrase, int track);

  bool DidTrackFail(int phrase, int track) const;
  bool IsUnisonPhrase(int phrase) const;
  /// The tracks that must complete the phrase together with `track`.
  TrackMask ComputeTracks(int phrase, int track) const;

 private:
  struct PhraseState {
    bool open = true;
    TrackMask hitTracks = 0;
    TrackMask failedTracks = 0;
  };

  PhraseState& StateOf(int phrase);
  /// The tracks that carry the phrase, less those whose players are out.
  TrackMask PlayingTracks(int phrase) const;
  void FollowUnison(const GemPlayer& player, int track, int gem, int phrase);
  void StartUnison(int phrase);
  /// The track has come to the phrase's end.
  void EndTrack(int phrase, int track);
  /// When all tracks have come to its end, or fewer than two are left in it.
  void EndUnisonIfOver();
  void EndUnison();
  bool HasPlayedWholePhrase(const GemPlayer* player, int phrase, int track, int gem) const;
  void HitLastGem(Player* player, int phrase, int track);
  void Fail(Player* player, int phrase, int track);
  void AllTracksCompletedPhrase(int phrase);

  std::vector<PhraseState> mPhrases;  ///< By ID; grows as they are reached.
  TrackMask mExcludedTracks = 0;
  int mUnison = -1;  ///< The last that was started.
  bool mUnisonOpen = false;
  TrackMask mEndedTracks = 0;  ///< Those at its end.
};
