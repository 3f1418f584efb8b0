// A composite character's colours and tattoo, and the descriptions that it reads and writes.

#include <algorithm>

#include "engine/char/composite/CharDesc.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/effects/RndScreenMask.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataMacro.h"
#include "engine/system/data/DataRestricted.h"

namespace {

constexpr char kConfigFile[] = "character_config.dta";

/// The mask and the material are the head's, and the texture comes with the make-up.
struct MakeupLayer {
  const char* mask = nullptr;
  const char* texture = nullptr;
  const char* mat = nullptr;
};

constexpr MakeupLayer kMakeupLayers[] = {
    {"makeup_eyes.mask", "makeup_eyes.tex", "makeup_eyes.mat"},
    {"makeup_eyes_overlay.mask", "makeup_eyes.tex", "makeup_eyes_overlay.mat"},
    {"makeup_lips.mask", "makeup_lips.tex", "makeup_lips.mat"},
    {"makeup_lips_overlay.mask", "makeup_lips.tex", "makeup_lips_overlay.mat"},
};

template <class T>
void CollectByName(ObjectDir* dir, std::string_view part, ObjPtrList<T>& objects) {
  objects.clear();
  for (T* object : ObjDirItr<T>(dir, true)) {
    if (Contains(object->Name(), part)) objects.push_back(object);
  }
}

void CopyMat(const RndMat* from, RndMat* to) {
  if (from && to) to->Copy(from, Vtn::Object::kCopyShallow);
}

DataNode Pair(Symbol key, const DataNode& value) { return DataArray::Of({key, value}); }

/// What follows the character at `position`; all of the text when that is npos.
Symbol TextAfter(std::string_view text, size_t position) { return text.substr(position + 1); }

}  // namespace

void CompositeCharacter::CollectSkin() {
  CollectByName(this, "skin.mat", mSkinMats);
  CollectByName(this, "skin", mSkinRenderers);
}

void CompositeCharacter::SyncMakeup() {
  auto* head = Find<ObjectDir>("head_skin_proxy", false);
  if (!head) return;
  for (const MakeupLayer& layer : kMakeupLayers) {
    auto* mask = head->Find<RndScreenMask>(layer.mask, false);
    if (!mask) continue;
    auto* texture = Find<RndTex>(layer.texture, false);
    auto* mat = head->Find<RndMat>(layer.mat, false);
    mask->SetShowing(texture && mat);
    if (texture && mat) mat->SetDiffuseTex(texture);
  }
}

void CompositeCharacter::FixSocks() {
  auto* legsSkin = Find<RndMat>("legs_skin.mat", false);
  CopyMat(legsSkin, Find<RndMat>("feet_skin.mat", false));

  auto* ankles = Find<RndMat>("feet_socks_skin.mat", false);
  if (!ankles) return;
  auto* socks = Find<RndMat>("legs_socks.mat", false);
  CopyMat(socks ? socks : legsSkin, ankles);

  auto* feet = Find<RndGroup>("feet.grp", false);
  auto* variant = Find<RndGroup>(socks ? "sock.grp" : "toes.grp", false);
  if (!feet || !variant) return;
  feet->SetDrawOnly(variant);
  CopyMat(socks, Find<RndMat>("feet_socks.mat", false));
}

OutfitConfig* CompositeCharacter::FindOutfitConfig(Symbol category) {
  return Find<OutfitConfig>(MakeString("%s.cfg", category), false);
}

void CompositeCharacter::SetOutfitColor(Symbol category, int option, int colorIndex) {
  if (OutfitConfig* config = FindOutfitConfig(category)) config->SetColorIndex(option, colorIndex);
  if (category == "legs" || category == "feet") FixSocks();
}

void CompositeCharacter::SetSkinColor(int index, bool renderSkin) {
  if (!mSkinColorPalette || mSkinColorPalette->NumColors() == 0) return;
  mSkinColorIndex = std::clamp(index, 0, mSkinColorPalette->NumColors() - 1);
  const Vtn::Color color = mSkinColorPalette->Colors()[mSkinColorIndex];
  for (RndMat* mat : mSkinMats) mat->SetColor(color);
  if (!renderSkin) return;
  for (RndTexRenderer* renderer : mSkinRenderers) RenderSkin(*renderer);
}

void CompositeCharacter::RenderSkin(RndTexRenderer& renderer) {
  RndDrawable* skin = renderer.GetDraw();
  if (!skin || skin->Type() != "skin_proxy") return;
  skin->SetProperty("color", mSkinColorPalette->Colors()[mSkinColorIndex].Pack());
  if (mSkinTattooPalette && mSkinTattooPalette->NumColors() == mSkinColorPalette->NumColors()) {
    skin->SetProperty("tattoo_overlay_color", mSkinTattooPalette->Colors()[mSkinColorIndex].Pack());
  }
  skin->Handle(Message("update"), true);
  renderer.SetFrame(renderer.Frame(), 1);
}

void CompositeCharacter::SetEyeColor(int index) {
  mEyeColorIndex = std::max(index, 0);
  const Vtn::Color* color =
      mEyeColorPalette ? mEyeColorPalette->FindColor(mEyeColorIndex) : nullptr;
  auto* mat = Find<RndMat>("eyes.mat", false);
  if (!color || !mat) return;
  mat->SetColor1({color->r, color->g, color->b, mat->Color1().a});
  mat->CompositeTwoColor();
}

void CompositeCharacter::SetEyebrowColor(int index) {
  mEyebrowColorIndex = std::max(index, 0);
  const auto* palette = Find<ColorPalette>("hair.pal", false);
  const Vtn::Color* color = palette ? palette->FindColor(mEyebrowColorIndex) : nullptr;
  auto* mat = Find<RndMat>("eyebrows.mat", false);
  if (color && mat) mat->SetColor(*color);
}

void CompositeCharacter::SetTattooPrefab(Symbol tattoo) {
  if (tattoo == mTattooPrefab) return;
  if (!FileIsSafePath(tattoo.View()) || Contains(tattoo.View(), "/") ||
      Contains(tattoo.View(), "..")) {
    return Warn("\"%s\" is no name for a tattoo", tattoo);
  }
  mTattooPrefab = tattoo;
  auto* skin = Find<RndTex>("torso_skin_base.tex", false);
  if (!skin) return;
  skin->SetBitmap(FilePath(MakeString("char/%s/outfits/torso/naked/", mGender),
                           MakeString("%s_base_keep.bmp", tattoo)));
  if (skin->Width() == 0) Warn("Couldn't load %s", skin->File().Str());
}

Symbol CompositeCharacter::ValidInstrument(Symbol category) {
  OutfitLoader* loader = OutfitLoader::FirstIn(this);
  const OutfitLoader::Category* found = loader ? loader->FindCategory(category) : nullptr;
  for (int i = 0; found && i < found->NumOutfits(); ++i) {
    if (found->OutfitName(i) != OutfitLoader::kNoneName) return found->OutfitName(i);
  }
  return {};
}

DataArrayPtr CompositeCharacter::ListPrefabs() const {
  DataArrayPtr names = DataArray::Of({kNoPrefab});
  for (const DataNode& node : SystemConfig("characters", "prefab")->Nodes(1)) {
    const DataArrayPtr prefab = node.Array();
    if (prefab->Find<Symbol>("gender") == mGender) names->Append(prefab->Sym(0));
  }
  return names;
}

void CompositeCharacter::OnLoadPrefab() {
  mPendingDesc.reset();
  if (mPrefabName.Null() || mPrefabName == kNoPrefab) return;
  if (DataArray* prefab = FindSystemConfig("characters", "prefab", mPrefabName)) {
    LoadPrefabArray(prefab);
  }
}

void CompositeCharacter::LoadPrefabArray(DataArray* description) {
  auto pending = std::make_unique<CharDesc>(description);
  pending->ConfigureChar(this);
  mPendingDesc = std::move(pending);
}

DataArrayPtr CompositeCharacter::MakeConfig() {
  return DataArray::Of({
      Pair("gender", mGender),
      Pair("instrument", TextAfter(Name(), Name().find('_'))),
      Pair("attitude", DataGetMacroByInt(static_cast<int>(GetAttitude()), "kGenre")),
      Pair("weight", mWeight),
      Pair("height", mHeight),
      Pair("skin_color_index", mSkinColorIndex),
      Pair("eye_color_index", mEyeColorIndex),
      Pair("eyebrow_color_index", mEyebrowColorIndex),
      MakeOutfitConfig(),
  });
}

DataArrayPtr CompositeCharacter::MakeOutfitConfig() {
  DataArrayPtr outfits = DataArray::Of({Symbol("outfit")});
  OutfitLoader* loader = OutfitLoader::FirstIn(this);
  if (!loader) return outfits;
  for (const OutfitLoader::Category& category : loader->Categories()) {
    Symbol outfit = category.OutfitName(category.Selected());
    if (category.Name() == "drum") outfit = TextAfter(outfit.View(), outfit.View().rfind('_'));
    const DataArrayPtr entry = DataArray::Of({category.Name(), outfit});
    if (const OutfitConfig* colors = FindOutfitConfig(category.Name())) {
      entry->Append(colors->MakeColorConfig());
    }
    outfits->Append(entry);
  }
  return outfits;
}

void CompositeCharacter::WriteConfig() {
  if (!DataMayReachSystem(nullptr)) return;
  if (!DataWriteFile(kConfigFile, MakeConfig())) Warn("Couldn't write %s", kConfigFile);
}
