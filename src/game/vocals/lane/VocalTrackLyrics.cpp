// The words, a text for each syllable.

#include <cmath>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/text/RndText.h"
#include "game/vocals/lane/LaneUtil.h"
#include "game/vocals/lane/VocalTrack.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

/// The song's first words wait this long, or come this much ahead when they are due before that.
constexpr float kFirstPreviewMs = 3000;
/// A preview that is too long for its row fades out over this many syllables.
constexpr int kPreviewFadeSyllables = 4;
constexpr float kLingerTicks = 1000;

/// Phrases begin and end on whole ticks.
float WholeTick(float ms) { return std::round(MsToTick(ms)); }

/// How a line of syllables fits the preview's row.
struct LineFit {
  float total = 0;
  float fitting = 0;
  std::optional<int> firstMisfit;
};

LineFit FitLine(const std::deque<Lyric>& lyrics, int first, float room) {
  LineFit fit;
  for (int i = first; i < std::ssize(lyrics); ++i) {
    const float width = lyrics[i].Width();
    fit.total += width;
    if (fit.fitting + width < room) {
      fit.fitting += width;
    } else if (!fit.firstMisfit) {
      fit.firstMisfit = i;
    }
  }
  return fit;
}

float PreviewAlpha(int lyric, const LineFit& fit) {
  const int before = fit.firstMisfit.value_or(lyric) - lyric;
  return before > 0 ? std::min(static_cast<float>(before) / kPreviewFadeSyllables, 1.0f) : 1;
}

}  // namespace

int VocalTrack::AddLyrics(int firstNote, int endNote) {
  const std::span<const VocalNote> notes = Notes();
  int next = firstNote;
  while (next < endNote) {
    const int first = next++;
    const VocalNote& note = notes[first];
    std::unique_ptr<RndText> text = Shows(note) ? CreateText(!note.unpitched) : nullptr;
    if (!text) continue;

    while (next < std::ssize(notes) && notes[next].text.empty()) ++next;
    text->SetText(Lyric::Spell(note.text, IsScrolling()));
    text->SetTransParent(mLane->FindPart<RndTransformable>("lyrics.grp"));
    AddToLane(*text, "lyrics.grp");
    mLyrics.emplace_back(std::move(text), notes.subspan(first, next - first));
  }
  return next;
}

// The static style

/// Builds the words of the phrase that comes after the one shown.
void VocalTrack::BuildStaticLyrics() {
  LyricSetupInfo info{.previewTick = WholeTick(mPhrase.startMs),
                      .startTick = WholeTick(mPhrase.endMs),
                      .endTick = WholeTick(mNextPhraseEndMs)};
  const float firstPreview = MsToTick(kFirstPreviewMs);
  if (mPlayer->CurrentPhrase() == mPlayer->NoteList().GetPhrases().data()) {
    info.previewTick = firstPreview < info.startTick ? std::max(info.previewTick, firstPreview)
                                                     : info.startTick - firstPreview;
  }

  const int first = static_cast<int>(mLyrics.size());
  AddLyrics(CountBefore(Notes(), static_cast<int>(info.startTick), &VocalNote::tick),
            CountBefore(Notes(), static_cast<int>(info.endTick), &VocalNote::tick));

  const float right = mLane->Place("pre_bar_Bone01.mesh").x;
  const LineFit fit = FitLine(mLyrics, first, right - mLane->Place("pre_bar_Bone02.mesh").x);
  info.x = -fit.total / 2;
  info.previewX = -fit.fitting / 2;
  for (int i = first; i < std::ssize(mLyrics); ++i) {
    const float width = mLyrics[i].Width();
    info.previewAlpha = info.previewX + width > right ? 0 : PreviewAlpha(i, fit);
    SetupKeyframes(mLyrics[i], info);
    info.x += width;
    info.previewX += width;
  }
}

/// A line fades in on the preview's row, rises to be sung, and rises again as it fades out.
void VocalTrack::SetupKeyframes(Lyric& lyric, const LyricSetupInfo& info) const {
  const LaneSettings& settings = Settings();
  const auto change = static_cast<float>(settings.phraseChangeTicks);

  const Vector3 preview{info.previewX, 0, settings.previewZ};
  const Vector3 current{info.x, 0, settings.currentZ};
  lyric.AddPosKey(info.previewTick, preview);
  lyric.AddPosKey(info.previewTick + change, preview);
  lyric.AddPosKey(info.startTick - change, preview);
  lyric.AddPosKey(info.startTick, current);
  lyric.AddPosKey(info.endTick - change, current);
  lyric.AddPosKey(info.endTick, {info.x, 0, 2 * settings.currentZ - settings.previewZ});

  const LyricColors& colors = settings.LookOf(false, InUnison(lyric.StartTick())).colors;
  lyric.AddColorKey(info.previewTick, colors.preview);
  lyric.AddColorKey(info.startTick - change, colors.preview);
  lyric.AddColorKey(info.startTick, colors.normal);
  lyric.AddSungKeys(colors);

  lyric.AddAlphaKey(info.previewTick, 0);
  lyric.AddAlphaKey(info.previewTick + change, info.previewAlpha);
  lyric.AddAlphaKey(info.startTick - change, info.previewAlpha);
  lyric.AddAlphaKey(info.startTick, 1);
  lyric.AddAlphaKey(info.endTick - change, 1);
  lyric.AddAlphaKey(info.endTick, 0);
}

// The scrolling style

void VocalTrack::ScrollLyrics(int firstNote, int endNote) {
  float takenUpTo =
      mLyrics.empty() ? std::numeric_limits<float>::lowest() : mLyrics.back().EndPos();
  const size_t first = mLyrics.size();
  mCursors.lyricNote = AddLyrics(firstNote, endNote);

  for (size_t i = first; i < mLyrics.size(); ++i) {
    Lyric& lyric = mLyrics[i];
    const float startMs = TickToMs(lyric.StartTick());
    const float x = std::max(ScrollX(startMs), takenUpTo);
    takenUpTo = x + lyric.Width();
    if (!lyric.PitchNote()) TrimTube(lyric, takenUpTo - ScrollX(startMs));

    const LyricColors& colors = Settings().LookOf(true, InUnison(lyric.StartTick())).colors;
    const float enter = MsToTick(startMs - mSpanMs);
    lyric.AddPosKey(enter, {x, 0, Settings().currentZ});
    lyric.AddAlphaKey(enter, 1);
    lyric.AddColorKey(enter, colors.normal);
    lyric.AddSungKeys(colors);
    lyric.AddColorKey(static_cast<float>(lyric.EndTick()) + kLingerTicks, colors.past);
  }
}

/// A spoken note's tube lies in the row of the words, so it starts where its syllable ends.
void VocalTrack::TrimTube(Lyric& lyric, float length) {
  RndLine* tube = FindNoteTube(lyric.EndMs());
  if (!tube) return;
  lyric.SetTube(tube);
  const Vector3 start = tube->PointPos(0) + Vector3{length, 0, 0};
  if (start.x > tube->PointPos(1).x) return tube->SetShowing(false);
  tube->SetPointPos(0, start);
  tube->SetUpdate(false);
}

// Both styles

void VocalTrack::PollLyrics(float ms) {
  while (!mLyrics.empty() && !mLyrics.front().Poll(ms)) ReturnOldestLyric();
  for (size_t i = 1; i < mLyrics.size(); ++i) mLyrics[i].Poll(ms);
}

/// Null when the scene has no prototype.
std::unique_ptr<RndText> VocalTrack::CreateText(bool pitched) {
  if (std::unique_ptr<RndText> idle = TakeFromPool(mTextPool[pitched])) return idle;
  const auto* prototype = mLane->FindPart<RndText>(pitched ? "word.txt" : "unpitched_word.txt");
  if (!prototype) return nullptr;
  auto text = Vtn::Object::New<RndText>();
  text->Copy(prototype, kCopyShallow);
  return text;
}

void VocalTrack::ReturnOldestLyric() {
  ReturnToPool(mTextPool[mLyrics.front().PitchNote()], mLyrics.front().TakeText());
  mLyrics.pop_front();
}
