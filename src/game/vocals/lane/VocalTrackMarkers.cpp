// Tambourine gems, the lines of beats and phrases, and the masks over the gaps for shouting.

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "game/hud/SongClock.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "game/vocals/lane/FreestyleMask.h"
#include "game/vocals/lane/LaneUtil.h"
#include "game/vocals/lane/VocalTrack.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

/// A longer static phrase shows only its downbeats.
constexpr int kMaxMarkedBeats = 20;
constexpr float kShoutMarginMs = 0.2f;
/// The preview's gems fade in over the end of a phrase, quickly when words follow.
constexpr float kGemFadeMs = 500;
constexpr float kQuickGemFadeMs = 100;

}  // namespace

// Tambourine gems

void VocalTrack::HitTambourineGem(int index) {
  mGems.Hit(index);
  if (mLane) mLane->Tambourine("hit");
}

void VocalTrack::MissTambourineGem(int index, bool playSound) {
  if (mLane && playSound) mLane->Tambourine("miss");
  mGems.Miss(index);
}

void VocalTrack::ScrollGems(Window shown) {
  const std::span<const int> ticks = mPlayer->GetTambourine().Gems();
  for (const int end = CountBefore(ticks, MsToTickI(shown.endMs)); mCursors.gem < end;
       ++mCursors.gem) {
    mGems.NewGem(TickToMs(ticks[mCursors.gem]), mCursors.gem);
  }
  mGems.ReleaseGemsBefore(shown.startMs);
}

void VocalTrack::PrepareTambourine() {
  const std::span<const int> ticks = mPlayer->GetTambourine().Gems();
  const auto add = [&](int gem) -> TambourineGem& {
    return mGems.NewGem(TickToMs(ticks[gem]), gem);
  };

  mGems.ReleaseGems();
  const int end = CountBefore(ticks, MsToTickI(mPhrase.endMs));
  for (int gem = CountBefore(ticks, MsToTickI(mPhrase.startMs)); gem < end; ++gem) add(gem);

  const VocalPhrase* next = NextPhrase();
  if (!next || end == std::ssize(ticks)) return;
  // The next phrase's first gem can be struck before this one is over.
  if (ticks[end] - next->tick < mPlayer->GetTambourine().WindowTicks()) add(end);
  for (int gem = end; gem < CountBefore(ticks, next->EndTick()); ++gem) {
    add(gem).state = TambourineGem::kPreview;
  }
}

void VocalTrack::UpdateTambourineGems() {
  auto* pending = mLane->FindPart<RndMultiMesh>("tambourine_gems.mm");
  auto* missed = mLane->FindPart<RndMultiMesh>("tambourine_missed.mm");
  auto* previews = mLane->FindPart<RndMultiMesh>("tambourine_gems_preview.mm");
  auto* smasher = mLane->FindPart<RndTransformable>("tambourine_smasher");
  auto* parent = mLane->FindPart<RndTransformable>(IsScrolling() ? "scroller.trans" : "vocals.grp");
  if (!pending || !missed || !smasher || !parent) return;
  for (RndMultiMesh* gems : {pending, missed, previews}) {
    if (gems) gems->Instances().clear();
  }

  const auto show = [&](RndMultiMesh& gems, float x) {
    Transform place = smasher->LocalXfm();
    place.v.x = x;
    gems.Instances().push_back(place * parent->WorldXfm());
  };
  const VocalPhrase* next = IsScrolling() ? nullptr : NextPhrase();
  for (const TambourineGem& gem : mGems.Gems()) {
    if (gem.state == TambourineGem::kPending) show(*pending, LaneX(gem.ms));
    if (gem.state == TambourineGem::kMissed) show(*missed, LaneX(gem.ms));
    if (gem.state == TambourineGem::kPreview && next && previews) {
      show(*previews, StaticX(gem.ms, {mPhrase.endMs, mPhrase.endMs + next->durationMs}));
    }
  }
  if (next) FadeInPreviewGems(*next);
}

void VocalTrack::FadeInPreviewGems(const VocalPhrase& next) {
  const float fadeMs = !next.tambourine && next.HasNotes() ? kQuickGemFadeMs : kGemFadeMs;
  const float leftMs = mPhrase.endMs - SongClockMs();
  const bool fading = !mGems.Gems().empty() && leftMs < fadeMs;
  mLane->Pose("tambourine_preview.anim", fading ? 1 - leftMs / fadeMs : 0);
}

// Beats and phrases

bool VocalTrack::WantBeatLines(int tick) const {
  const std::vector<VocalPhrase>& phrases = mPlayer->NoteList().GetPhrases();
  const auto phrase = std::ranges::lower_bound(phrases, tick, {}, &VocalPhrase::EndTick);
  return phrase != phrases.end() && phrase->tick <= tick && phrase->tambourine;
}

void VocalTrack::ScrollBeats(Window shown) {
  for (int& beat = mCursors.beat;; ++beat) {
    const int tick = BeatToTickI(beat);
    const float ms = TickToMs(tick);
    if (ms > shown.endMs) return;
    if (ms < shown.startMs || !WantBeatLines(tick)) continue;
    AddMarker(TheBeatMap->IsDownbeat(beat) ? "downbeat_marker.mesh" : "beat_marker.mesh", ms,
              ScrollX(ms));
  }
}

void VocalTrack::ScrollPhrases(Window shown) {
  const std::vector<VocalPhrase>& phrases = mPlayer->NoteList().GetPhrases();
  int& index = mCursors.phrase;
  for (; index < std::ssize(phrases) && phrases[index].ms <= shown.endMs; ++index) {
    const VocalPhrase& phrase = phrases[index];
    if (phrase.EndMs() < shown.startMs) continue;
    if (phrase.HasNotes()) AddMarker("phrase_marker.mesh", phrase.EndMs(), ScrollX(phrase.EndMs()));
    AddScrollingMask({phrase.ms + phrase.freestylePadMs, phrase.ms + phrase.freestyleMs});
  }
  // The coda counts as one more phrase.
  if (!phrases.empty() && index == std::ssize(phrases) && phrases.back().EndMs() <= shown.endMs) {
    AddScrollingMask({phrases.back().EndMs(), mPlayer->GetCodaEndMs()});
    ++index;
  }
}

void VocalTrack::BuildBeatMarkers(Window window, bool preview) {
  const int first = TruncateToInt(MsToBeat(window.startMs));
  const int last = TruncateToInt(MsToBeat(window.endMs));
  for (int beat = first; beat <= last; ++beat) {
    const int tick = BeatToTickI(beat);
    const bool downbeat = TheBeatMap->IsDownbeat(beat);
    if (!WantBeatLines(tick) || (!downbeat && last - first > kMaxMarkedBeats)) continue;
    const char* marker = downbeat ? "downbeat_marker.mesh" : "beat_marker.mesh";
    if (preview) marker = downbeat ? "downbeat_marker_preview.mesh" : "beat_marker_preview.mesh";
    AddMarker(marker, TickToMs(tick), StaticX(TickToMs(tick), window));
  }
}

void VocalTrack::AddMarker(std::string_view prototype, float ms, float x) {
  const auto* model = mLane->FindPart<RndMesh>(prototype);
  if (!model) return;
  std::unique_ptr<RndMesh> marker = CreateMesh(*model);
  AddToLane(*marker, "markers.grp");
  marker->DirtyLocalXfm().v.x = x;
  // The beats are built further ahead than a long phrase's end, or less far.
  const auto place = std::ranges::upper_bound(mMarkers, ms, {}, &Timed<RndMesh>::endMs);
  mMarkers.insert(place, {std::move(marker), ms});
}

// Masks

bool VocalTrack::MasksVisible() const {
  return mPlayer && (mPlayer->CanDeployStarPower() || mPlayer->InCoda());
}

bool VocalTrack::FitsShout(Window window) const {
  return window.Length() >= mPlayer->DeployScreamTime() + kShoutMarginMs;
}

void VocalTrack::AddScrollingMask(Window window) {
  if (!FitsShout(window)) return;
  const auto* prototype = mLane->FindPart<RndMesh>("freestyle_mask_segmented.mesh");
  if (!prototype) return;
  for (auto& piece : MakeSegmentedMask(*prototype, ScrollX(window.Length()))) {
    AddMask(std::move(piece), ScrollX(window.startMs), window.endMs);
  }
}

VocalTrack::Window VocalTrack::StaticMaskWindow() const {
  if (const VocalPhrase* phrase = mPlayer->CurrentPhrase()) {
    const bool fits = FitsShout({phrase->freestylePadMs, phrase->freestyleMs});
    return {mPhrase.startMs, mPhrase.startMs + (fits ? phrase->freestyleMs : 0)};
  }
  const int codaTick = TheSongDB->GetCodaStartTick();
  if (codaTick < 0 || TheGame->NumActivePlayers() == 1) return mPhrase;
  return {std::max(mPhrase.startMs, TickToMs(codaTick)),
          std::min(mPhrase.endMs, mPlayer->GetCodaEndMs())};
}

void VocalTrack::BuildMasks() {
  InvalidateTimedMeshes(mMasks, kLaneForever);
  const Window window = StaticMaskWindow();
  const float x = LaneX(window.startMs);
  const float length = LaneX(window.endMs) - x;
  const auto* prototype = length > 0 ? mLane->FindPart<RndMesh>("freestyle_mask.mesh") : nullptr;
  if (auto mask = prototype ? MakeMask(*prototype, length) : nullptr) {
    AddMask(std::move(mask), x, mPhrase.startMs);
  }
}

void VocalTrack::AddMask(std::unique_ptr<RndMesh> mask, float x, float endMs) {
  Attach(*mask, "markers.grp");
  mask->SetShowing(MasksVisible());
  mask->DirtyLocalXfm().v.x = x;
  mMasks.push_back({std::move(mask), endMs});
}

// The pool, which serves every kind of marker

std::unique_ptr<RndMesh> VocalTrack::CreateMesh(const RndMesh& prototype) {
  std::unique_ptr<RndMesh> mesh = TakeFromPool(mMeshPool);
  if (!mesh) mesh = Vtn::Object::New<RndMesh>();
  mesh->Copy(&prototype, kCopyShallow);
  return mesh;
}

void VocalTrack::InvalidateTimedMeshes(TimedMeshes& meshes, float beforeMs) {
  for (; !meshes.empty() && meshes.front().endMs < beforeMs; meshes.pop_front()) {
    std::unique_ptr<RndMesh>& mesh = meshes.front().object;
    if (!mesh->OwnsGeometry()) ReturnToPool(mMeshPool, std::move(mesh));
  }
}
