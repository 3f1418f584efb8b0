// How the singer is doing: the pitch arrow, and the bar that grades speech.

#include <algorithm>
#include <cmath>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/mesh/RndLine.h"
#include "game/vocals/lane/VocalTrack.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

// The frame of a glow's animation is the frame's score, from 0 to 1.
constexpr float kNoGlow = -1;
constexpr float kUnisonGlowOffset = 2;

/// A move over this much of the lane's height is a pitch that has wrapped round.
constexpr float kWrappedShare = 0.9f;
/// The arrow takes its spoken form this long before a spoken note, and keeps it up to a second one
/// that starts this soon after the first.
constexpr float kSpokenLeadMs = 250;
constexpr float kSpokenRunMs = 2000;

}  // namespace

void VocalTrack::UpdatePitchGuide(float ms) {
  const VocalPlayer::Frame& frame = mPlayer->LastFrame();
  const bool active = mPlayer->GetEnabledState() == kPlayerEnabled;
  const bool talky = InPhonemePhrase(ms);
  const bool speaking = active && talky;
  const bool singing = !speaking && frame.style == VocalPlayer::kDisplayPitched && frame.pitch != 0;
  const bool aiming = singing && active && frame.targetPitch > 0;

  mLane->SetPitched(!talky);
  mLane->SetArrowVisible(singing || (speaking && frame.IsAudible()));
  mLane->SetFrameScore(speaking || aiming ? frame.score : 0);
  if (speaking || singing) MoveArrow(PitchToZ(frame.pitch, singing, aiming));

  const float glow = frame.score + (InUnison(MsToTickI(ms)) ? kUnisonGlowOffset : 0);
  mLane->Pose("pitch_arrow.grp",
              aiming ? frame.targetPitch - frame.pitch : VocalTrackDir::kNoPitchError);
  mLane->Pose("phoneme.anim", speaking ? glow : kNoGlow);
  mLane->Pose("pitch_arrow.anim", aiming ? glow : kNoGlow);
  mLane->Pose("vocal_feedback.anim", mPlayer->Freestyling() ? frame.energy : 0);
}

bool VocalTrack::InPhonemePhrase(float ms) const {
  if (mPlayer->LastFrame().style == VocalPlayer::kDisplayUnpitched) return true;
  const VocalNote* next = mPlayer->NoteList().NextNote(ms);
  if (!next || !next->unpitched) return false;
  if (next->ms - ms < kSpokenLeadMs) return true;
  return next != Notes().data() && next[-1].unpitched && next->ms - next[-1].ms < kSpokenRunMs;
}

void VocalTrack::MoveArrow(float z) {
  auto* arrow = mLane->FindPart<RndTransformable>("pitch_arrow.grp");
  if (!arrow) return;
  float& height = arrow->DirtyLocalXfm().v.z;
  const bool wrapped =
      z != mUnpitchedZ && std::abs(z - height) > kWrappedShare * (mTopZ - mBottomZ);
  height = wrapped ? z : Interp(z, height, Settings().arrowSmoothing);
}

void VocalTrack::PreparePhonemeLine() {
  mPhonemePoint = 0;
  auto* line = mLane->FindPart<RndLine>("phonemebar.line");
  if (!line) return;
  line->SetShowing(mShowPhonemes);
  for (int point = 0; point < line->NumPoints(); ++point) {
    const Vector3 position = line->PointPos(point);
    line->SetPointPos(point, {position.x, position.y, 0});
    line->SetPointColor(point, {0, 0, 0, 0}, point == line->NumPoints() - 1);
  }
}

void VocalTrack::UpdatePhonemeLine(float ms) {
  auto* line = mLane->FindPart<RndLine>("phonemebar.line");
  if (!line || line->NumPoints() == 0 || ms < mPhrase.startMs || ms > mPhrase.endMs) return;
  const float along = (ms - mPhrase.startMs) / mPhrase.Length();
  const int last = std::min(TruncateToInt(along * line->NumPoints()), line->NumPoints() - 1);

  const VocalPlayer::Frame& frame = mPlayer->LastFrame();
  for (int point = mPhonemePoint; frame.referenceVoiced && point <= last; ++point) {
    const Vector3 position = line->PointPos(point);
    line->SetPointPos(point,
                      {position.x, position.y, std::clamp(frame.voicing, 0.0f, 1.0f) - 0.5f});
    line->SetPointColor(point, {1 - frame.voicing, frame.voicing, 0, 1}, point == last);
  }
  mPhonemePoint = last;
}
