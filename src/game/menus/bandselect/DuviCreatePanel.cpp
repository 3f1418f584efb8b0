#include "game/menus/bandselect/DuviCreatePanel.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/file/Path.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataLoader.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"

namespace {

/// No name is proposed that begins as one of these does.
constexpr std::string_view kBlockedNames[] = {"Deep Fried Screaming Child", "Duvi House Band"};
constexpr size_t kBlockedPrefixLength = 4;

bool IsBlocked(std::string_view name) {
  return std::ranges::any_of(kBlockedNames, [name](std::string_view blocked) {
    return name.starts_with(blocked.substr(0, kBlockedPrefixLength));
  });
}

}  // namespace

DuviCreatePanel::DuviCreatePanel() = default;
DuviCreatePanel::~DuviCreatePanel() = default;

DataNode DuviCreatePanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviCreatePanel> kMessages{
      {"random_duvi_name", &DuviCreatePanel::CreateRandomDuviName},
      {"create_duvi", [](DuviCreatePanel&, Profile* owner,
                         const String& name) { return CreateDuvi(owner, name); }},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool DuviCreatePanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviCreatePanel> kProperties{
      {"random_names", &DuviCreatePanel::mRandomNames},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void DuviCreatePanel::Load() {
  UIPanel::Load();
  const DataArray* entry = SystemConfig("tour", "duvi_names");
  const FilePath file(FileGetPath(entry->File().View()), entry->Str(1));
  mLoader = TheLoadMgr->AddLoader<DataLoader>(file, kLoadFront);
}

bool DuviCreatePanel::IsLoaded() {
  return UIPanel::IsLoaded() && (!mLoader || mLoader->IsLoaded());
}

void DuviCreatePanel::FinishLoad() {
  UIPanel::FinishLoad();
  if (mLoader) mWords = mLoader->Data();
  mLoader.reset();
}

void DuviCreatePanel::Unload() {
  UIPanel::Unload();
  mLoader.reset();
  mWords = nullptr;
}

String DuviCreatePanel::RandomName(const DataArray* words) {
  if (!words || words->Size() < 2) return {};
  std::vector<String> names;
  for (const DataNode& first : words->Array(0)->Nodes()) {
    for (const DataNode& second : words->Array(1)->Nodes()) {
      String name = MakeString("%s %s", first.Str(words), second.Str(words));
      if (!IsBlocked(name)) names.push_back(std::move(name));
    }
  }
  return names.empty() ? String() : RandomElement(names);
}

TourDuviLocal* DuviCreatePanel::CreateDuvi(Profile* owner, std::string_view name) {
  if (!owner || !owner->HasValidSaveData() || owner->NumBands() >= TheProfileMgr->GetMaxBands()) {
    return nullptr;
  }
  const std::vector<TourTown>& towns = TheTour->GetWorld().Towns();
  const Symbol hometown = towns.empty() ? Symbol() : RandomElement(towns).name;
  owner->AddNewDuvi(std::make_unique<TourDuviLocal>(name, hometown));
  return owner->GetDuvi(owner->NumBands() - 1);
}
