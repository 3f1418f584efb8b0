// What becomes of each object of an outfit that has loaded.

#include <algorithm>

#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/outfit/CharEditMode.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/char/skeleton/Character.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"

namespace {

bool IsBone(const Vtn::Object* object) {
  return object && ToLower(object->Name()).starts_with("bone_");
}

void MergeLods(Character& from, Character& to) {
  const size_t count = from.Lods().size();
  if (count > 0 && count != to.Lods().size()) {
    Warn("%s and %s have different levels of detail", PathName(&from), PathName(&to));
  }
  for (size_t i = 0; i < std::min(count, to.Lods().size()); ++i) {
    if (RndGroup* group = to.Lods()[i].group) group->Merge(from.Lods()[i].group);
  }
  for (const Character::Lod& lod : from.Lods()) delete lod.group.Get();
}

void MergeShadow(Character& from, Character& to) {
  RndGroup* shadow = from.Shadow();
  if (!shadow) return;
  if (to.Shadow()) {
    to.Shadow()->Merge(shadow);
    delete shadow;
  } else {
    from.SetShadow(nullptr);
    shadow->SetName(shadow->Name(), &to);
    to.SetShadow(shadow);
  }
}

}  // namespace

void OutfitLoader::Merge(ObjectDir& outfit, Category& category) {
  ReserveToFit(&outfit, Dir(), 0);
  if (auto* pollable = dynamic_cast<RndPollable*>(&outfit)) pollable->Enter();
  const ScopedValue incoming(mIncoming, &outfit);
  const ScopedValue incomingCategory(mIncomingCategory, &category);
  MergeDirs(&outfit, Dir(), *this, true);
}

MergeFilter::Action OutfitLoader::Filter(Vtn::Object* from, Vtn::Object* to) {
  if (from == to) return kKeep;
  if (from == mIncoming) {
    MergeCharacters();
    return kKeep;
  }
  if (to) return FilterNamesake(from, to);
  mIncomingCategory->mObjects.push_back(from);
  return kReplace;
}

MergeFilter::Action OutfitLoader::FilterNamesake(Vtn::Object* from, Vtn::Object* to) {
  if (IsBone(from)) {
    const auto* bone = dynamic_cast<RndTransformable*>(from);
    if (!bone) Warn("%s is named like a bone", PathName(from));
    return bone && IsBone(bone->TransParent()) ? kMerge : kKeep;
  }
  if (auto* group = dynamic_cast<RndGroup*>(to)) {
    group->Merge(dynamic_cast<RndGroup*>(from));
    return kKeep;
  }
  if (dynamic_cast<CharClipGroup*>(to)) return kMerge;
  if (dynamic_cast<RndMat*>(to)) return kKeep;
  if (const auto* texture = dynamic_cast<RndTex*>(to); texture && !texture->File().Empty()) {
    Warn("%s would replace %s in %s", PathName(from), PathName(to), PathName(this));
    return kKeep;
  }
  return kReplace;
}

void OutfitLoader::MergeCharacters() {
  auto* body = dynamic_cast<Character*>(Dir());
  auto* outfit = dynamic_cast<Character*>(mIncoming);
  if (!body) return;
  if (!outfit) return Warn("The outfit %s is no Character", PathName(mIncoming));
  MergeLods(*outfit, *body);
  MergeShadow(*outfit, *body);
  body->MergeSinks(outfit);
}

void OutfitLoader::ApplyColors(Symbol category) {
  if (!Dir()) return;
  Dir()->HandleType(Message("configure_outfit_color", category));
  if (auto* config = Dir()->Find<OutfitConfig>(MakeString("%s.cfg", category), false)) {
    config->CompositeColors();
    if (!CharEditMode()) config->FinalizeColors();
  }
}
