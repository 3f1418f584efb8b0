#include "game/track/gems/Tail.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/track/gems/Gem.h"
#include "game/track/gems/GemRepTemplate.h"

namespace {

constexpr float kFramesPerMs = 0.03f;
constexpr float kSamplesPerUnit = 0.5f;
constexpr float kGlowHeight = 0.16f;
constexpr float kGlowAlpha = 0.99f;
constexpr float kGlowSmoothing = 0.2f;
constexpr float kFullEmitRate = 2;
/// The last two rows of a waiting tail lie this far aside, which gives it a tip.
constexpr float kTipOffset = -1;

constexpr Vtn::Matrix3 kMirrorX{{-1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

void Approach(float& value, float target, float share) { value += share * (target - value); }

}  // namespace

Tail::Tail(GemRepTemplate& tmpl, const Placement& placement, Symbol type)
    : mTemplate(tmpl),
      mSlot(placement.slot),
      mGroup(Vtn::Object::New<RndGroup>()),
      mGlow(Vtn::Object::New<RndLine>()) {
  mGlow->SetNumPoints(2);
  mGlow->SetWidth(tmpl.Settings().glowWidth);
  mGlow->SetShowing(false);
  Adopt(*mGlow);
  SetDuration(0, placement.length);
  EnableDuration(placement.first ? placement.first->mRibbon.get() : nullptr);
  SetType(type);
  mGroup->SetLocalPos({placement.x, placement.y, 0});
  placement.parent->AddObject(mGroup.get());
}

Tail::~Tail() { KillDuration(); }

template <class T>
void Tail::Adopt(T& part) {
  mGroup->AddObject(&part);
  part.SetTransParent(mGroup.get());
}

void Tail::EnableDuration(RndMesh* shared) {
  mRibbon = shared ? Vtn::Object::New<RndMesh>() : mTemplate.GetTail();
  mPooled = !shared;
  if (shared) mRibbon->SetGeomOwner(shared->GeomOwner());
  Adopt(*mRibbon);
  mMirror = Vtn::Object::New<RndMesh>();
  mMirror->SetGeomOwner(mRibbon->GeomOwner());
  mMirror->SetLocalRot(kMirrorX);
  Adopt(*mMirror);
}

void Tail::KillDuration() {
  mGlow->SetShowing(false);
  mParticles.reset();
  mMirror.reset();
  if (mPooled) mTemplate.ReturnTail(std::move(mRibbon));
  mRibbon.reset();
}

void Tail::MoveSlot(float x) { mGroup->DirtyLocalXfm().v.x = x; }

void Tail::SetDuration(float startY, float endY) {
  mStartY = startY;
  mEndY = endY;
  mGlow->SetPointPos(0, {0, startY, kGlowHeight});
  mGlow->SetPointPos(1, {0, endY, kGlowHeight});
}

// The look

bool Tail::IsStar() const { return mType == gem_type::Star(); }

void Tail::SetRibbonMat(RndMat* mat) {
  mRibbon->SetMat(mat);
  mMirror->SetMat(mat);
}

void Tail::SetType(Symbol type) {
  mType = type == gem_type::Unison() ? gem_type::Star() : type;
  if (!mRibbon) return;
  const TailLooks& looks = mTemplate.Looks();
  SetRibbonMat(IsStar() ? looks.bonus : looks.ribbons[mSlot]);
  mMirror->SetShowing(false);
  if (mType == gem_type::Invisible()) mGlow->SetShowing(false);
  const bool bonus = mType.View() == "bonus";
  mGlow->SetMat(IsStar() ? looks.glowTight : bonus ? looks.glowBonus : looks.glows[mSlot]);
  if (mState == kHeld) Hit();
  // A waiting ribbon has its colour in its vertices, which nothing else would write again.
  if (mState == kWaiting && mPooled) SetupInitialVerts(mTemplate.Settings().minAlpha);
}

void Tail::Hit() {
  mState = kHeld;
  if (!mRibbon) return;
  mGlow->SetShowing(true);
  mGlow->SetWidth(mTemplate.Settings().glowWidth);
  mMirror->SetShowing(true);
  if (IsStar()) mGlow->SetMat(mTemplate.Looks().glowStar);
}

void Tail::Drop(State state) {
  mState = state;
  if (!mRibbon) return;
  SetRibbonMat(mTemplate.Looks().miss);
  mGlow->SetShowing(false);
}

// Motion

void Tail::Poll(float ms, float whammy, float bonusBlend) {
  mGroup->SetFrame(kFramesPerMs * ms, 1);
  if (!mRibbon) return;
  const float offsetX = mTemplate.Settings().offsetX;
  mRibbon->SetLocalPos({-offsetX, mStartY, 0});
  mMirror->SetLocalPos({offsetX, mStartY, 0});
  if (mState == kWaiting) return;

  const float amplitude = IsActive() ? SampleWobble(whammy) : 0;
  const float alpha = IsActive() ? PollAlpha(whammy) : mTemplate.Settings().minAlpha;
  if (mPooled) UpdateVerts(alpha, bonusBlend);
  if (IsActive() && IsStar()) PollParticles(bonusBlend);
  if (mState == kHeld) PollGlow(amplitude, bonusBlend);
}

float Tail::SampleWobble(float whammy) {
  const TailSettings& settings = mTemplate.Settings();
  if (settings.pulseRate <= 0) return 0;
  const float due = std::ceil(TheTaskMgr->DeltaSeconds() * settings.pulseRate);
  float amplitude = 0;
  for (int sample = 0; sample < std::min<float>(due, kHistorySize); ++sample) {
    Approach(mWobbleWhammy, whammy, settings.pulseSmoothing);
    amplitude = Interp(settings.minAmp, settings.maxAmp, -mWobbleWhammy);
    mNewest = (mNewest + 1) % kHistorySize;
    mHistory[mNewest] = mState == kHeld ? amplitude * std::sin(mPhase) : 0;
    mPhase += Interp(settings.minFreq, settings.maxFreq, -mWobbleWhammy) / settings.pulseRate;
  }
  return amplitude;
}

float Tail::WobbleAt(float y) const {
  const int age = TruncateToInt(kSamplesPerUnit * y) % kHistorySize;
  return mHistory[(mNewest - age + kHistorySize) % kHistorySize];
}

float Tail::PollAlpha(float whammy) {
  const TailSettings& settings = mTemplate.Settings();
  Approach(mAlphaWhammy, whammy, settings.alphaSmoothing);
  return Interp(settings.minAlpha, settings.maxAlpha, -mAlphaWhammy);
}

void Tail::PollParticles(float bonusBlend) {
  if (!mParticles) {
    mParticles = Vtn::Object::New<RndParticleSys>();
    mParticles->Copy(mTemplate.Looks().bonusParticles, Vtn::Object::kCopyShallow);
    mParticles->SetShowing(true);
    Adopt(*mParticles);
  }
  mParticles->SetLocalPos({0, mStartY, 0});
  const float limit = mEndY + mGroup->WorldXfm().v.y;
  for (RndParticle* particle = mParticles->ActiveParticles(); particle;) {
    particle = particle->position.y > limit ? mParticles->FreeParticle(particle) : particle->next;
  }
  mParticles->SetEmitRate(kFullEmitRate * bonusBlend, kFullEmitRate * bonusBlend);
}

void Tail::PollGlow(float amplitude, float bonusBlend) {
  Vtn::Color color = mGlow->Mat()->GetColor();
  if (IsStar()) color = Interp(color, mTemplate.Looks().glowWhammy->GetColor(), bonusBlend);
  mGlow->SetPointsColor(0, 1, WithAlpha(color, color.a * kGlowAlpha));
  Approach(mGlowScale, 1 + amplitude, kGlowSmoothing);
  mGlow->SetWidth(mTemplate.Settings().glowWidth * mGlowScale);
}

// The ribbon's vertices

void Tail::SetRow(int row, float x, float y, const Vtn::Color& color, float width) {
  const std::vector<MeshVert>& section = mTemplate.TailRow();
  auto vert = mRibbon->Verts().begin() + row * section.size();
  for (const MeshVert& model : section) {
    vert->pos = {width * model.pos.x + x, y, model.pos.z};
    vert->color = WithAlpha(color, color.a * model.color.a);
    ++vert;
  }
}

float Tail::FadeAt(float y) const {
  const float left = mEndY - mStartY - y;
  const float distance = mTemplate.Settings().fadeDistance;
  return left < distance ? left / distance : 1;
}

void Tail::SetupInitialVerts(float alpha) {
  const int numSegments = mTemplate.NumSegments();
  const Vtn::Color& color = mRibbon->Mat()->GetColor();
  for (int row = 0; row <= numSegments; ++row) {
    const float y = (mEndY - mStartY) * row / numSegments;
    SetRow(row, row >= numSegments - 1 ? kTipOffset : 0, y, WithAlpha(color, alpha * FadeAt(y)));
  }
  mRibbon->Sync(RndMesh::kSyncVerts);
}

/// The rows keep their spacing from the far end. Those that the shrinking tail no longer needs pile
/// up at its start.
void Tail::UpdateVerts(float alpha, float bonusBlend) {
  Vtn::Color color = mRibbon->Mat()->GetColor();
  if (IsActive() && IsStar()) color = Interp(color, mTemplate.Looks().star->GetColor(), bonusBlend);

  const int numSegments = mTemplate.NumSegments();
  const float segment = mTemplate.SegmentLength();
  const float length = std::max(mEndY - mStartY, 0.0f);
  const int numWhole = std::min(TruncateToInt(length / segment), numSegments - 1);

  int row = 0;
  for (; row < numSegments - numWhole; ++row) SetRow(row, WobbleAt(0), 0, WithAlpha(color, alpha));
  float y = length - numWhole * segment;
  for (; row < numSegments - 1; ++row, y += segment) {
    SetRow(row, WobbleAt(y), y, WithAlpha(color, alpha * FadeAt(y)));
  }
  const float tipX = WobbleAt(numWhole > 1 ? y : 0);
  for (; row <= numSegments; ++row) SetRow(row, tipX, length, WithAlpha(color, 0), 0);
  mRibbon->Sync(RndMesh::kSyncVerts);
}
