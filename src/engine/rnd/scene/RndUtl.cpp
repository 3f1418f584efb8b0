#include "engine/rnd/scene/RndUtl.h"

#include <algorithm>
#include <cmath>

#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

RndGroup* GroupOwner(const Vtn::Object* object) {
  return FindHolder<RndGroup>(
      object, [&](const RndGroup& group) { return group.Objects().contains(object); });
}

bool GroupedUnder(const RndGroup* group, const Vtn::Object* object) {
  return std::ranges::any_of(group->Objects(), [&](const Vtn::Object* member) {
    const auto* inner = dynamic_cast<const RndGroup*>(member);
    return member == object || (inner && GroupedUnder(inner, object));
  });
}

bool AnimContains(const RndAnimatable* outer, const RndAnimatable* inner) {
  if (outer == inner) return true;
  std::vector<RndAnimatable*> children;
  outer->ListAnimChildren(children);
  return std::ranges::any_of(
      children, [&](const RndAnimatable* child) { return child && AnimContains(child, inner); });
}

RndAnimatable* AnimController(const Vtn::Object* object) {
  return FindHolder<RndAnimatable>(
      object, [&](RndAnimatable& anim) { return anim.AnimTarget() == object; });
}

RndMat* GetMat(RndDrawable* drawable) {
  std::vector<RndMat*> mats;
  drawable->Mats(mats);
  return mats.empty() ? nullptr : mats.front();
}

bool SortDraws(RndDrawable* a, RndDrawable* b) {
  if (a->DrawOrder() != b->DrawOrder()) return a->DrawOrder() < b->DrawOrder();
  const RndMat* matA = GetMat(a);
  const RndMat* matB = GetMat(b);
  if (matA == matB) return a->Name() < b->Name();
  return !matA || (matB && matA->Serial() < matB->Serial());
}

bool SortPolls(const RndPollable* a, const RndPollable* b) {
  static const Symbol kPoseCopier("CharTransCopy");
  const bool aLeads = a->ClassName() == kPoseCopier;
  const bool bLeads = b->ClassName() == kPoseCopier;
  return aLeads != bLeads ? aLeads : a->Name() < b->Name();
}

bool PlaceSphere(const Sphere& local, const Transform& xfm, Sphere& placed) {
  if (local.radius == 0) return false;
  placed = {local.center * xfm, local.radius};
  return true;
}

void SetLocalScale(RndTransformable* object, const Vector3& scale) {
  object->SetLocalRot(Scaled(Normalized(object->LocalXfm().m), scale));
}

float ConvertFov(float fov, float ratio) { return 2 * std::atan(ratio * std::tan(fov / 2)); }

bool TexUsesAlpha(const RndTex* tex) {
  return FindHolder<RndMat>(tex, [](const RndMat& mat) {
    const RndMat::Blend blend = mat.GetBlend();
    return blend == RndMat::kBlendSrcAlpha || blend == RndMat::kBlendSrcAlphaAdd ||
           blend == RndMat::kBlendPremultiplied;
  });
}

void PreMultiplyAlpha(Vtn::Color& color) {
  color = {color.r * color.a, color.g * color.a, color.b * color.a, color.a};
}
