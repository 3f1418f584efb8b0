#include "game/hud/camera/DuviShotTarget.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/Message.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/ui/widgets/UIProxy.h"
#include "game/hud/camera/DuviCamShot.h"

namespace {

constexpr int kCoarsestLod = 100;
constexpr int kAnyLod = -1;

template <class Lit>
RndEnviron* ExchangeEnv(Lit& object, RndEnviron* env) {
  RndEnviron* previous = object.Env();
  object.SetEnv(env);
  return previous;
}

}  // namespace

DuviShotTarget::DuviShotTarget(Vtn::Object* owner)
    : mObject(owner), mEnvOverride(owner), mWorldIK(owner), mWorldProp(owner), mSavedEnv(owner) {}

bool DuviShotTarget::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = DuviShotTarget;
  static const PropertyTable<Self> kProperties{
      {"target", &Self::mObject, &Self::UpdateTarget},
      {"to", &Self::mTo},
      {"anim", &Self::mAnim, [](Self& self) { self.Shot().StartAnim(); }},
      {"return", &Self::mReturn},
      {"teleport", &Self::mTeleport},
      {"teleport_hold", &Self::mTeleportHold},
      {"self_shadow", &Self::mSelfShadow},
      {"spot_cutout", &Self::mSpotCutout},
      {"floor_shadow", &Self::mFloorShadow},
      {"freeze", &Self::mFreeze},
      {"freeze_delay", &Self::mFreezeDelay},
      {"fast_forward", &Self::mFastForward},
      {"forward_event", &Self::mForwardEvent},
      {"target_ik", &Self::mTargetIK},
      {"world_ik", &Self::mWorldIK},
      {"world_prop", &Self::mWorldProp},
      {"target_prop", &Self::mTargetProp},
      {"env_override", &Self::mEnvOverride},
      {"lod_override", &Self::mLodOverride},
      {"outfit_hides", &Self::mOutfitHides},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void DuviShotTarget::Load(BinStream& in, int rev) {
  *this = DuviShotTarget(mObject.RefOwner());
  mObject.Load(in, false);
  if (rev > 10) in >> mTeleport;
  in >> mTo;
  if (rev == 0) in.Get<Transform>();
  in >> mAnim >> mReturn;
  if (rev > 2) in >> mFreeze >> mFreezeDelay;
  if (rev > 2 && rev < 12) in.Skip(sizeof(int32_t));
  if (rev > 3) in >> mFastForward;
  if (rev > 10) in >> mForwardEvent;
  if (rev > 5) in >> mSelfShadow;
  if (rev > 6) in >> mSpotCutout >> mFloorShadow;
  if (rev > 7) in >> mTargetIK >> mWorldIK;
  if (rev > 8) in >> mWorldProp >> mTargetProp;
  if (rev > 9) in >> mEnvOverride;
  if (rev > 16) in >> mTeleportHold;
  if (rev > 18) in >> mLodOverride;
  if (rev > 19) in >> mOutfitHides;
}

DuviCamShot& DuviShotTarget::Shot() const {
  return *dynamic_cast<DuviCamShot*>(mObject.RefOwner());
}

Character* DuviShotTarget::GetCharacter() const {
  return dynamic_cast<Character*>(mObject.Target());
}

void DuviShotTarget::UpdateTarget(RndTransformable* object) {
  if (object != mObject) mAnim.clear();
  mObject = object;
  Store();
}

void DuviShotTarget::Store() {
  if (mObject) mTo = mSavedXfm = mObject->LocalXfm();
}

void DuviShotTarget::Start() {
  if (!mObject) return;
  mFrozen = false;
  mSavedXfm = mObject->LocalXfm();
  if (mTeleport) Teleport(mTo);
  if (Character* character = GetCharacter()) Prepare(*character);
  if (mEnvOverride) mSavedEnv = SwapEnv(mEnvOverride);
}

void DuviShotTarget::SetFrame(float frame) {
  if (mFreeze && !mFrozen && frame >= mFreezeDelay) {
    Freeze(true);
    mFrozen = true;
  }
  if (mTeleportHold) Place();
}

void DuviShotTarget::End() {
  if (!mObject) return;
  if (mReturn) Teleport(mSavedXfm);
  if (mFrozen) Freeze(false);
  if (mEnvOverride) SwapEnv(mSavedEnv);
}

void DuviShotTarget::Place() {
  if (mObject) mObject->SetLocalXfm(mTo);
}

void DuviShotTarget::Freeze(bool freeze) {
  if (auto* character = dynamic_cast<CompositeCharacter*>(mObject.Target())) {
    character->SetFrozen(freeze);
  }
}

void DuviShotTarget::Teleport(const Transform& xfm) {
  mObject->SetLocalXfm(xfm);
  if (Character* character = GetCharacter()) Shot().HandleType(Message("teleport_char", character));
}

void DuviShotTarget::Prepare(Character& character) {
  character.SetSelfShadow(mSelfShadow);
  character.SetSpotCutout(mSpotCutout);
  character.SetFloorShadow(mFloorShadow);
  if (!mAnim.empty()) {
    DuviCamShot& shot = Shot();
    shot.HandleType(Message("play_group", &character, mAnim, mFastForward / shot.FramesPerUnit(),
                            shot.Units(), mForwardEvent));
  }
  character.SetMinLod(mLodOverride ? kCoarsestLod : kAnyLod);
  if (auto* composite = dynamic_cast<CompositeCharacter*>(&character)) HideOutfits(*composite);
}

void DuviShotTarget::HideOutfits(CompositeCharacter& character) const {
  OutfitLoader* wardrobe = character.GetOutfitLoader();
  if (!wardrobe) return;
  uint32_t hides = mOutfitHides;
  for (OutfitLoader::Category& category : wardrobe->Categories()) {
    const bool show = !(std::exchange(hides, hides >> 1) & 1);
    if (category.Name() == "hands") {
      if (auto* stick = character.Find<RndMesh>("drum_stick.mesh", false)) stick->SetShowing(show);
    }
    category.SetAllowShowing(show);
  }
}

RndEnviron* DuviShotTarget::SwapEnv(RndEnviron* env) {
  if (Character* character = GetCharacter()) return ExchangeEnv(*character, env);
  auto* proxy = dynamic_cast<UIProxy*>(mObject.Target());
  return proxy ? ExchangeEnv(*proxy, env) : nullptr;
}
