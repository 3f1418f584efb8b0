#pragma once

/// Whole bars of a track: a phrase to be played, or the stretch that playing one has captured.
struct PhraseInfo {
  int startGem = -1;  ///< -1 for no phrase.
  int endGem = 0;     ///< One past the last, as is endBar.
  float startMs = 0;
  float endMs = 0;
  int startBar = 0;
  int endBar = 0;
};

/// Is told how a player's input was judged. Times are on the player's clock, a slot is a lane, and
/// a gem is an index into the track's gem list.
class BeatMatchSink {
 public:
  virtual ~BeatMatchSink() = default;

  /// A playable gem has reached the present.
  virtual void SeeGem(int /*track*/, float /*ms*/, int /*gem*/) {}
  /// A strum, pad hit or tap, before it is judged. Only an up stroke is not `down`.
  virtual void Swing(int /*track*/, int /*slot*/, float /*ms*/, bool /*down*/, bool /*shifted*/) {}
  virtual void Hit(int /*track*/, float /*ms*/, int /*gem*/, bool /*hopo*/, bool /*tapped*/) {}
  /// A swing matched nothing; `gem` is the nearest still to come.
  virtual void Miss(int /*track*/, int /*slot*/, float /*ms*/, int /*gem*/) {}
  /// The gem went by unplayed.
  virtual void Pass(int /*track*/, float /*ms*/, int /*gem*/, bool /*currentTrack*/) {}
  /// The gem went by but does not count: it is another's, in a fill, or the player is disabled.
  virtual void Ignore(int /*track*/, float /*ms*/, int /*gem*/, int /*player*/) {}
  virtual void PlayGem(int /*track*/, float /*ms*/, int /*gem*/) {}
  /// A sustain was let go early.
  virtual void ReleaseGem(int /*track*/, float /*ms*/, int /*gem*/, float /*remainingMs*/) {}

  /// A gem that was hammered on has been strummed as well, which is forgiven.
  virtual void SwingAtHopo(int /*track*/, float /*ms*/, int /*gem*/) {}
  /// Its window has closed without such a strum.
  virtual void Hopo(int /*track*/, float /*ms*/, int /*gem*/) {}
  virtual void FretButtonDown(int /*slot*/, float /*ms*/) {}
  virtual void FretButtonUp(int /*slot*/, float /*ms*/) {}
  /// The guitar has been tilted up, or lowered.
  virtual void MercurySwitch(bool /*on*/, float /*ms*/) {}
  /// The bend of the current sustain, from 0 to -1.
  virtual void FilteredWhammyBar(float /*bend*/) {}

  /// A swing in a drum fill or the coda.
  virtual void FillSwing(int /*track*/, int /*fillHits*/, int /*slot*/, int /*tick*/,
                         bool /*onGem*/, bool /*fillComplete*/) {}
  virtual void FillReset() {}
  virtual void FillComplete(int /*fillHits*/, int /*tick*/) {}

  virtual void SetCurrentPhrase(int /*track*/, const PhraseInfo&) {}
  virtual void NoCurrentPhrase(int /*track*/) {}
  virtual void Capture(int /*track*/, const PhraseInfo&, bool /*automatic*/) {}
  virtual void Capturing(int /*track*/, bool /*on*/) {}

  virtual void ChangeTrack(int /*player*/, int /*oldTrack*/, int /*newTrack*/) {}
  /// The track that lies to the left (-1) or right (1).
  virtual int GetNewTrack(int track, int direction) { return track + direction; }
};
