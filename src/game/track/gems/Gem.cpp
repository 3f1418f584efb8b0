#include "game/track/gems/Gem.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "game/hud/track/TrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/track/gems/GemManager.h"
#include "game/track/gems/Tail.h"

Gem::Gem(const GemManager& manager, const GameGem& note, uint8_t slots, float start, float end,
         bool hopo)
    : mManager(manager), mNote(note), mStart(start), mEnd(end), mSlots(slots), mHopo(hopo) {}

Gem::Gem(Gem&&) noexcept = default;

Gem::~Gem() = default;

bool Gem::OnScreen(float ms) const {
  return mEnd > ms / kMsPerSecond + mManager.Dir().BottomSeconds();
}

void Gem::AddRep(GemRepTemplate& tmpl, RndGroup* tailGroup, Symbol type) {
  SetType(type);
  if (mInvisible || !HasSustain() || !tailGroup || !tmpl.IsComplete()) return;
  const TrackDir& dir = mManager.Dir();
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    if (!HasSlot(slot)) continue;
    const Tail::Placement placement{.slot = slot,
                                    .x = dir.GetSlotPosition(slot).x,
                                    .y = dir.SecondsToY(mStart),
                                    .length = dir.SecondsToY(mEnd - mStart),
                                    .parent = tailGroup,
                                    .first = mTails.empty() ? nullptr : mTails.front().get()};
    mTails.push_back(std::make_unique<Tail>(tmpl, placement, type));
  }
}

void Gem::RemoveRep() { mTails.clear(); }

void Gem::Poll(float ms, float whammy, float bonusBlend) {
  if (mTails.empty()) return;
  const TrackDir& dir = mManager.Dir();
  const float now = ms / kMsPerSecond;
  const float from = std::max(mBurned, now + dir.BottomSeconds() - mStart);
  // A ribbon that still waits is shaped once, at its full length.
  const float to = mHit || mMissed ? std::min(mEnd, now + dir.TopSeconds()) : mEnd;
  for (const auto& tail : mTails) {
    tail->SetDuration(dir.SecondsToY(from), dir.SecondsToY(to - mStart));
    tail->Poll(ms, whammy, bonusBlend);
  }
}

// Instances

void Gem::SetType(Symbol type) {
  mInvisible = type == gem_type::Invisible();
  for (const auto& tail : mTails) {
    tail->SetType(type);
    tail->MoveSlot(mManager.Dir().GetSlotPosition(tail->Slot()).x);
  }
  RemoveAllInstances();
  // Of a gem that has been hit, only the sustain is left.
  if (!mInvisible && !mHit) AddInstances(type);
}

void Gem::AddInstances(Symbol type) {
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    if (HasSlot(slot) && mManager.SlotEnabled(slot)) AddInstance(type, slot);
  }
}

void Gem::AddInstance(Symbol type, int slot) {
  TrackWidget* widget = nullptr;
  if (mHopo) widget = mManager.FindWidget(slot, Symbol(MakeString("%s_hopo", type)));
  if (!widget) widget = mManager.FindWidget(slot, type);
  if (!widget) return;
  widget->AddInstance(mManager.MakeLaneXfm(slot, mStart), 0);
  mWidgets.emplace_back(nullptr, widget);
}

void Gem::RemoveAllInstances() {
  for (TrackWidget* widget : mWidgets) {
    for (int slot = 0; widget && slot < kNumTrackSlots; ++slot) {
      if (HasSlot(slot)) widget->RemoveAt(mStart, slot);
    }
  }
  mWidgets.clear();
}

// Play

void Gem::Hit() {
  for (const auto& tail : mTails) tail->Hit();
  RemoveAllInstances();
  mHit = true;
}

void Gem::Miss() {
  if (mInvisible) return;
  for (const auto& tail : mTails) tail->Miss();
  RemoveAllInstances();
  AddInstances(gem_type::Miss());
  mMissed = true;
}

void Gem::Release() {
  for (const auto& tail : mTails) tail->Release();
  mReleased = true;
}

void Gem::KillDuration() {
  for (const auto& tail : mTails) tail->KillDuration();
}

void Gem::Reset() {
  mHit = mMissed = mReleased = false;
  mBurned = 0;
}
