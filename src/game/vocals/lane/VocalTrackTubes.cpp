// The tubes that trace the tune: one for each run of notes without a gap or a leap.

#include "engine/beatmatch/chart/VocalNote.h"
#include "engine/rnd/mesh/RndLine.h"
#include "game/vocals/lane/LaneUtil.h"
#include "game/vocals/lane/NoteTube.h"
#include "game/vocals/lane/VocalTrack.h"

namespace {

/// Each end is pulled in by this much of the width, to leave room for its cap.
constexpr float kEndInset = 0.75f;
constexpr float kLeastStep = 0.01f;

/// Spoken words have a tube each, which starts where the word's text ends.
bool Continues(const VocalNote& note, const VocalNote& before) {
  return note.tick == before.EndTick() && note.startPitch == before.endPitch &&
         note.unpitched == before.unpitched && (!note.unpitched || note.text.empty());
}

}  // namespace

int VocalTrack::PrepareNoteTubes(int first, int end) {
  while (first < end) {
    if (!Shows(Notes()[first])) {
      ++first;
      continue;
    }
    const int runEnd = EndOfRun(first);
    AddNoteTube(Notes().subspan(first, runEnd - first));
    first = runEnd;
  }
  return first;
}

int VocalTrack::EndOfRun(int first) const {
  const std::span<const VocalNote> notes = Notes();
  int end = first + 1;
  while (end < std::ssize(notes) && Continues(notes[end], notes[end - 1]) && Shows(notes[end]))
    ++end;
  return end;
}

void VocalTrack::AddNoteTube(std::span<const VocalNote> run) {
  const VocalNote& first = run.front();
  const LaneSettings::Look& look = Settings().LookOf(IsScrolling(), InUnison(first.tick));
  const RndLine* prototype = first.unpitched ? look.unpitchedTube : look.pitchedTube;
  if (!prototype) return;

  const float width =
      first.unpitched ? Settings().unpitchedTubeWidth : Settings().TubeWidth(GetPlayerDifficulty());
  std::vector<Vector3> points = TubePoints(run, width);
  FixupNoteTube(points, width);

  std::unique_ptr<RndLine> tube = CreateNoteTube(*prototype, static_cast<int>(points.size()));
  AddToLane(*tube, "guide.grp");
  tube->SetLocalPos({LaneX(first.ms), 0, 0});
  tube->SetWidth(width);
  for (int i = 0; i < tube->NumPoints(); ++i) tube->SetPointPos(i, points[i]);
  tube->SetUpdate(false);
  mTubes.push_back({std::move(tube), run.back().GetEndMs()});
}

/// From the start of the run.
std::vector<Vector3> VocalTrack::TubePoints(std::span<const VocalNote> run, float width) const {
  std::vector<Vector3> points;
  float lastX = std::numeric_limits<float>::lowest();
  const auto add = [&](float ms, float inset, int pitch, const VocalNote& note) {
    const float x = LaneX(ms) - LaneX(run.front().ms) + inset;
    const float z = PitchToZ(static_cast<float>(pitch), !note.unpitched, true);
    points.push_back({std::max(x, std::exchange(lastX, x) + kLeastStep), 0, z});
  };
  for (const VocalNote& note : run) {
    add(note.ms, points.empty() ? kEndInset * width : 0, note.startPitch, note);
  }
  add(run.back().GetEndMs(), -kEndInset * width, run.back().endPitch, run.back());
  return points;
}

std::unique_ptr<RndLine> VocalTrack::CreateNoteTube(const RndLine& prototype, int numPoints) {
  std::unique_ptr<RndLine> tube = TakeFromPool(mTubePool[numPoints]);
  if (!tube) {
    tube = Vtn::Object::New<RndLine>();
    tube->SetNumPoints(numPoints);
  }
  tube->SetMat(prototype.Mat());
  tube->SetTransParent(prototype.TransParent());
  // A lyric may have coloured it.
  tube->SetPointsColor(0, numPoints - 1, Vtn::Color{});
  return tube;
}

RndLine* VocalTrack::FindNoteTube(float endMs) const {
  const auto tube = std::ranges::find(mTubes, endMs, &Timed<RndLine>::endMs);
  return tube == mTubes.end() ? nullptr : tube->object.get();
}

void VocalTrack::InvalidateNoteTubes(float beforeMs) {
  for (; !mTubes.empty() && mTubes.front().endMs < beforeMs; mTubes.pop_front()) {
    std::unique_ptr<RndLine>& tube = mTubes.front().object;
    for (Lyric& lyric : mLyrics) {
      if (lyric.Tube() == tube.get()) lyric.SetTube(nullptr);
    }
    auto& pool = mTubePool[tube->NumPoints()];
    ReturnToPool(pool, std::move(tube));
  }
}
