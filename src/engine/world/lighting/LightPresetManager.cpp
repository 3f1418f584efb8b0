#include "engine/world/lighting/LightPresetManager.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/world/lighting/LightPreset.h"

namespace {

constexpr int kOpeningExcitement = 2;

// The elements of a request for lighting.
constexpr int kCategoriesArg = Message::kFirstArg;
constexpr int kAdjectivesArg = kCategoriesArg + 1;
constexpr int kDelayedArg = kAdjectivesArg + 1;

/// The shuffle has a generator of its own, so that lighting uses up nobody else's draws.
int NextShuffleDraw() {
  static uint32_t sState = 1;
  sState = sState * 1103515245 + 12345;
  return static_cast<int>(sState >> 16 & 0x7FFF);
}

void Shuffle(std::vector<LightPreset*>& presets) {
  for (size_t i = 1; i < presets.size(); ++i) {
    std::swap(presets[i], presets[NextShuffleDraw() % (i + 1)]);
  }
}

bool Has(const std::vector<Symbol>& symbols, Symbol symbol) {
  return std::ranges::find(symbols, symbol) != symbols.end();
}

bool AdjectiveCompare(Symbol a, Symbol b) { return CompareNoCase(a.View(), b.View()) == 0; }

/// Where either side has no adjectives, anything goes.
bool AdjectivesAgree(const std::vector<Symbol>& a, const std::vector<Symbol>& b) {
  return a.empty() || b.empty() || std::ranges::find_first_of(a, b, AdjectiveCompare) != a.end();
}

std::vector<Symbol> SymbolsOf(const DataArray& array) {
  std::vector<Symbol> symbols;
  for (const DataNode& node : array.Nodes()) symbols.push_back(node.Sym(&array));
  return symbols;
}

bool IsDelayed(const DataArray& request) {
  return request.Size() <= kDelayedArg || request.Int(kDelayedArg) != 0;
}

float FadeInBeats(const LightPreset& preset) {
  return preset.FadeIn() / LightPreset::kFramesPerBeat;
}

}  // namespace

int CalculateScore(const LightPreset& preset, const std::vector<Symbol>& categories,
                   const std::vector<Symbol>& adjectives) {
  auto score = categories.end() - std::ranges::find(categories, preset.Category());
  for (auto adjective = adjectives.begin(); adjective != adjectives.end(); ++adjective) {
    if (Has(preset.Adjectives(), *adjective)) {
      score += (adjectives.end() - adjective) * std::ssize(categories);
    }
  }
  score -= std::ranges::count_if(preset.Adjectives(),
                                 [&](Symbol adjective) { return !Has(adjectives, adjective); });
  return static_cast<int>(score);
}

float LightPresetManager::Playing::Elapsed() const {
  return TheTaskMgr->Time(preset->Units()) - startTime;
}

float LightPresetManager::Playing::Frame() const { return Elapsed() * preset->FramesPerUnit(); }

LightPresetManager::LightPresetManager(RndDir* world) : mWorld(world) {}

LightPresetManager::~LightPresetManager() = default;

void LightPresetManager::SyncObjects() {
  mByCategory.clear();
  for (LightPreset* preset : ObjDirItr<LightPreset>(mWorld, true)) {
    if (preset->PlatformOk()) mByCategory[preset->Category()].push_back(preset);
  }
  RebuildLightPool();
  mCursor = mPool.size();
}

void LightPresetManager::Enter() {
  mCurrent = mPrevious = Playing();
  mForced = nullptr;
  mQueue.clear();
  mPool.clear();
  mCursor = 0;
  mCategories.clear();
  mAdjectives.clear();
  mExcitement = kOpeningExcitement;
  mSteady = mIgnoreEvents = false;
  LightPreset::ResetEvents();
}

void LightPresetManager::Poll() {
  StartDuePreset();
  LightPreset* current = mCurrent.preset;
  if (!current) return;
  // Otherwise a clock that was set back would hold the first frame until it has caught up.
  mCurrent.startTime = std::min(mCurrent.startTime, TheTaskMgr->Time(current->Units()));

  const float fade = current->FadeIn() / current->FramesPerUnit();
  const float elapsed = mCurrent.Elapsed();
  const bool fading = fade != 0 && mPrevious.preset && elapsed <= fade;
  if (!fading) mPrevious.preset = nullptr;
  const bool wasSteady = std::exchange(mSteady, !fading);
  current->SetFrameEx(mCurrent.Frame(), 1, !fading && wasSteady);
  // The preset's script may just have started another.
  if (!fading || !mPrevious.preset) return;
  mPrevious.preset->SetFrameEx(mPrevious.Frame(), 1 - elapsed / fade, false);
}

void LightPresetManager::StartDuePreset() {
  LightPreset* due = nullptr;
  for (; !mQueue.empty() && mQueue.front().beat <= TheTaskMgr->Beat(); mQueue.pop_front()) {
    if (mQueue.front().preset) due = mQueue.front().preset;
  }
  StartUnlessCurrent(due);
}

void LightPresetManager::StartPreset(LightPreset* preset, float delay) {
  delay == 0 ? StartNow(preset) : Enqueue(preset, TheTaskMgr->Beat() + delay);
}

void LightPresetManager::StartUnlessCurrent(LightPreset* preset) {
  if (preset && preset != mCurrent.preset) StartNow(preset);
}

void LightPresetManager::StartNow(LightPreset* preset) {
  if (mForced) return;
  mPrevious = mCurrent;
  if (mPrevious.preset) mPrevious.preset->Handle(Message("end_anim"), false);
  mCurrent.preset = preset;
  mCurrent.startTime = TheTaskMgr->Time(preset->Units());
  mSteady = false;
  preset->StartAnim();
}

void LightPresetManager::Enqueue(LightPreset* preset, float beat) {
  std::erase_if(mQueue, [](const Queued& queued) { return !queued.preset; });
  if (!mQueue.empty() && beat < mQueue.back().beat) {
    beat = std::max(mQueue.back().beat, beat + FadeInBeats(*preset));
  }
  mQueue.push_back({{nullptr, preset}, beat});
}

void LightPresetManager::ForcePreset(LightPreset* preset) {
  const bool wasForced = mForced;
  mForced = nullptr;
  if (preset) {
    StartNow(preset);
    mForced = preset;
  } else if (wasForced) {
    SelectPreset(false);
  }
}

void LightPresetManager::SelectPreset(bool delayed) {
  mCursor = 0;
  if (mPool.empty()) return;
  LightPreset* preset = mPool.front();
  if (!delayed) return StartUnlessCurrent(preset);
  StartPreset(preset, std::max(0.0f, LightPreset::kLeadBeats - FadeInBeats(*preset)));
}

void LightPresetManager::SetCategoriesAndAdjectives(DataArray* msg) {
  Symbol notice;
  const DataNode adjectives = msg->Size() > kAdjectivesArg ? msg->Evaluate(kAdjectivesArg) : 0;
  if (adjectives.Type() == kDataArray) {
    mAdjectives = SymbolsOf(*adjectives.Array());
    if (!mAdjectives.empty()) notice = mAdjectives.front();
  }

  const DataNode named = msg->Evaluate(kCategoriesArg);
  const std::vector<Symbol> categories =
      named.Type() == kDataSymbol ? std::vector{named.Sym()} : SymbolsOf(*named.Array(msg));
  if (!categories.empty()) {
    mCategories = categories;
    if (notice.Null()) notice = categories.front();
  }

  // Past the venue's own Handle, which would offer the notice to this manager.
  if (!notice.Null()) mWorld->RndDir::Handle(Message(MakeString("lighting_%s", notice)), false);
}

void LightPresetManager::FillPool(bool useExcitement) {
  mPool.clear();
  for (const Symbol category : mCategories) {
    const auto presets = mByCategory.find(category);
    if (presets == mByCategory.end()) continue;
    for (LightPreset* preset : presets->second) {
      if (useExcitement && !preset->SuitsExcitement(mExcitement)) continue;
      if (AdjectivesAgree(preset->Adjectives(), mAdjectives)) mPool.push_back(preset);
    }
  }
}

void LightPresetManager::RebuildLightPool() {
  FillPool(true);
  std::vector<LightPreset*> best;
  int bestScore = std::numeric_limits<int>::min();
  for (LightPreset* preset : mPool) {
    const int score = CalculateScore(*preset, mCategories, mAdjectives);
    if (score > bestScore) best.clear();
    bestScore = std::max(score, bestScore);
    if (score == bestScore) best.push_back(preset);
  }
  Shuffle(best);
  mPool.clear();
  for (LightPreset* preset : best) mPool.push_back(preset);
}

void LightPresetManager::OnSetLighting(DataArray* msg) {
  if (mIgnoreEvents) return;
  SetCategoriesAndAdjectives(msg);
  RebuildLightPool();
  SelectPreset(IsDelayed(*msg));
}

void LightPresetManager::OnCycleLighting(DataArray* msg) {
  if (mIgnoreEvents) return;
  SetCategoriesAndAdjectives(msg);
  FillPool(false);
  SelectPreset(IsDelayed(*msg));
}

void LightPresetManager::OnNextLighting() {
  if (mIgnoreEvents) return;
  if (++mCursor >= mPool.size()) mCursor = 0;
  StartUnlessCurrent(mPool.At(mCursor));
}

void LightPresetManager::OnExcitementChange(int level) {
  if (mIgnoreEvents) return;
  mExcitement = level;
  RebuildLightPool();
  SelectPreset(false);
}

void LightPresetManager::OnNextKeyframe() {
  if (TakesSteps()) LightPreset::OnNext();
}

void LightPresetManager::OnPrevKeyframe() {
  if (TakesSteps()) LightPreset::OnPrev();
}

void LightPresetManager::OnFirstKeyframe() {
  if (TakesSteps()) LightPreset::OnFirst();
}

DataNode LightPresetManager::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LightPresetManager> kMessages{
      {"set_lighting", &LightPresetManager::OnSetLighting},
      {"cycle_lighting", &LightPresetManager::OnCycleLighting},
      {"next_lighting", &LightPresetManager::OnNextLighting},
      {"current_lighting", &LightPresetManager::Current},
      {"lighting_next_keyframe", &LightPresetManager::OnNextKeyframe},
      {"lighting_prev_keyframe", &LightPresetManager::OnPrevKeyframe},
      {"lighting_first_keyframe", &LightPresetManager::OnFirstKeyframe},
      {"toggle_lighting_events", &LightPresetManager::OnToggleLightingEvents},
      {"ignore_lighting_events", &LightPresetManager::OnIgnoreLightingEvents},
      {"set_excitement", &LightPresetManager::OnExcitementChange},
      {"clear_lighting", [](LightPresetManager& self) { self.mQueue.clear(); }},
      {"force_preset", &LightPresetManager::ForcePreset},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}
