#include "game/track/gems/NowBar.h"

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/obj/Message.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndDir.h"
#include "game/hud/track/TrackConfig.h"

namespace {

constexpr int kSnareSlot = 1;
constexpr int kCrowdedSparks = 20;

/// An event, and the form that it takes on a crowded screen.
struct HitEventNames {
  const char* full;
  const char* crowded;
};

HitEventNames ChooseHitEvent(bool drums, bool drumHead, bool coda, int flags) {
  if (coda) return {"coda_hit", "coda_hit_3p"};
  if (flags & NowBar::kSpotlightHit) {
    if (flags & NowBar::kPhraseEndHit) return {"combo", "combo_3p"};
    return {"hit_bonus", "hit_bonus_3p"};
  }
  if (!drums) return {"hit", "hit_3p"};
  if (drumHead) return {"hit_drum", "hit_drum_3p"};
  return {"hit_cymbal", "hit_cymbal_3p"};
}

Symbol BurnEvent(bool coda, int flags) {
  if (coda) return "coda_burn";
  return flags & NowBar::kSpotlightHit ? "burn_bonus" : "burn";
}

void LimitSparks(RndDir& scene, std::string_view name, int count) {
  auto* sparks = scene.Find<RndParticleSys>(name, false);
  if (sparks) sparks->SetPool(count, RndParticleSys::kBasic);
}

}  // namespace

GemSmasher::GemSmasher(int slot, RndDir* scene) : mSlot(slot), mScene(nullptr, scene) {}

void GemSmasher::Send(const Message& msg) const {
  if (mScene) mScene->HandleType(msg);
}

void GemSmasher::Send(Symbol event) const { Send(Message(event)); }

void GemSmasher::SetShowing(bool on) const { Send(Message("set_showing", on)); }

void GemSmasher::SetGlowing(bool on) const { Send(Message("set_glow", on)); }

bool GemSmasher::Glowing() const { return mScene && mScene->Property("glow").Bool(); }

void GemSmasher::SetLOD() const {
  if (!mScene) return;
  LimitSparks(*mScene, "big_rock_sparks.part", kCrowdedSparks);
  LimitSparks(*mScene, "big_rock_sparks_burn.part", 0);
}

NowBar::NowBar(ObjectDir* plate, const TrackConfig& config) : mConfig(config) {
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    RndDir* scene = plate ? plate->Find<RndDir>(MakeString("gem_smasher%d", slot)) : nullptr;
    const GemSmasher& smasher = mSmashers.emplace_back(slot, scene);
    if (IsCrowded(config.NumTracks())) smasher.SetLOD();
  }
}

const GemSmasher* NowBar::FindSmasher(int slot) const {
  return IsTrackSlot(slot) ? &mSmashers[slot] : nullptr;
}

Symbol NowBar::HitEvent(const GameGem& note, bool tom, bool coda, int flags) const {
  const bool drumHead = tom || note.HasSlot(kSnareSlot);
  const HitEventNames names = ChooseHitEvent(mConfig.IsDrumTrack(), drumHead, coda, flags);
  return IsCrowded(mConfig.NumTracks()) ? names.crowded : names.full;
}

void NowBar::Hit(int gem, const GameGem& note, bool tom, bool coda, int flags) {
  StopBurning();
  mBurning = !note.ignoreDuration;
  mBurningGem = gem;
  const Symbol event = HitEvent(note, tom, coda, flags);
  for (const GemSmasher& smasher : mSmashers) {
    if (!note.HasSlot(smasher.Slot())) continue;
    smasher.Send(event);
    if (mBurning) smasher.Send(BurnEvent(coda, flags));
  }
}

void NowBar::Miss(int slot) {
  mBurningGem = kNoGem;
  if (!IsTrackSlot(slot)) return;
  for (const GemSmasher& smasher : mSmashers) {
    if (smasher.Slot() == slot || smasher.Glowing()) smasher.Send("miss");
  }
}

void NowBar::StopBurning() {
  mBurningGem = kNoGem;
  if (std::exchange(mBurning, false)) SendToAll("stop_burn");
}

void NowBar::PopSmasher(int slot) const {
  for (const GemSmasher& smasher : mSmashers) {
    if (slot == kAllSlots || slot == smasher.Slot()) smasher.Send("miss");
  }
}

void NowBar::SetSmasherGlowing(int slot, bool on) const {
  for (const GemSmasher& smasher : mSmashers) {
    if (slot == kAllSlots || slot == smasher.Slot()) smasher.SetGlowing(on);
  }
}

void NowBar::Reset() {
  SendToAll("reset");
  mBurning = false;
  mBurningGem = kNoGem;
}

void NowBar::SendToAll(Symbol event) const {
  for (const GemSmasher& smasher : mSmashers) smasher.Send(event);
}
