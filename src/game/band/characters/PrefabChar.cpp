#include "game/band/characters/PrefabChar.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "game/band/characters/CharCache.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

struct Prefabs {
  std::vector<std::shared_ptr<PrefabChar>> list;
  Rand random{0};
  std::array<uint32_t, 4> nextDraw{};  ///< By player slot.
};

std::unique_ptr<Prefabs> sPrefabs;

std::vector<PrefabChar*> Candidates(const PrefabChar::Wanted& wanted) {
  std::vector<PrefabChar*> candidates;
  for (const auto& prefab : sPrefabs->list) {
    if (PrefabChar::IsValid(prefab.get(), wanted)) candidates.push_back(prefab.get());
  }
  return candidates;
}

PrefabChar* Choose(const std::vector<PrefabChar*>& candidates, uint32_t draw) {
  if (!candidates.empty()) return candidates[draw % candidates.size()];
  Warn("No prefab character is free");
  return nullptr;
}

DataNode OnAvailablePrefab(DataArray* call) {
  const std::vector<DuviUser*> users = TheDuviUserMgr->GetLocalDuviUsers();
  return PrefabChar::Available(call->Int(1),
                               {.gender = call->Size() > 2 ? call->Sym(2) : Symbol(),
                                .users = users,
                                .selectableOnly = call->Size() > 3 && call->Bool(3)},
                               false);
}

}  // namespace

void PrefabChar::Init() {
  DataRegisterFuncs({
      {"available_prefab", &OnAvailablePrefab},
      {"find_prefab", [](DataArray* call) { return DataNode(Find(call->ForceSym(1))); }},
  });
  sPrefabs = std::make_unique<Prefabs>();
  for (const DataNode& entry : SystemConfig("characters", "prefab")->Nodes(1)) {
    sPrefabs->list.push_back(Create(entry.Array()));
  }
}

void PrefabChar::Terminate() { sPrefabs.reset(); }

std::shared_ptr<PrefabChar> PrefabChar::Create(DataArray* data) {
  return std::make_shared<PrefabChar>(data);
}

int PrefabChar::Num() { return std::ssize(sPrefabs->list); }

PrefabChar* PrefabChar::Get(int index) { return sPrefabs->list[index].get(); }

PrefabChar* PrefabChar::Find(Symbol name) {
  for (const auto& prefab : sPrefabs->list) {
    if (prefab->PrefabName() == name) return prefab.get();
  }
  return nullptr;
}

bool PrefabChar::IsValid(const PrefabChar* prefab, const Wanted& wanted) {
  const auto contains = [](const auto& range, const auto& value) {
    return std::find(range.begin(), range.end(), value) != range.end();
  };
  const bool anyGender = wanted.gender != "male" && wanted.gender != "female";
  return prefab->Valid() && (anyGender || prefab->GetGender() == wanted.gender) &&
         ProfileMgr::IsCharAvailable(prefab, wanted.users) && !contains(wanted.excluded, prefab) &&
         (!wanted.selectableOnly || prefab->IsSelectable()) &&
         (!wanted.names || contains(wanted.names->Nodes(1), DataNode(prefab->PrefabName())));
}

void PrefabChar::SetRandomSeed(int seed) {
  sPrefabs->random.Seed(seed);
  for (uint32_t& draw : sPrefabs->nextDraw) draw = sPrefabs->random.Int();
}

PrefabChar* PrefabChar::Available(int slot, Wanted wanted, bool keep) {
  std::vector<PrefabChar*> candidates = Candidates(wanted);
  if (candidates.empty() && std::exchange(wanted.names, nullptr)) candidates = Candidates(wanted);
  uint32_t& draw = sPrefabs->nextDraw[static_cast<size_t>(slot) % sPrefabs->nextDraw.size()];
  PrefabChar* chosen = Choose(candidates, draw);
  if (!keep) draw = sPrefabs->random.Int();
  return chosen;
}

PrefabChar* PrefabChar::GetRandomSelectablePrefab() {
  const std::vector<DuviUser*> users = TheDuviUserMgr->GetDuviUsers();
  std::vector<CharData*> triedOn;
  for (int slot = 0; slot < CharCache::kNumSlots; ++slot) {
    triedOn.push_back(TheCharCache->Requested(slot));
  }
  std::vector<PrefabChar*> fresh =
      Candidates({.users = users, .excluded = triedOn, .selectableOnly = true});
  if (fresh.empty()) fresh = Candidates({.users = users, .selectableOnly = true});
  return Choose(fresh, RandomInt());
}

String PrefabChar::CharName() const { return Localize(MakeString("prefab_%s", PrefabName())); }
