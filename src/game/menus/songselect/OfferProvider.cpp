#include "game/menus/songselect/OfferProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/system/Locale.h"

OfferProvider::OfferProvider(const DataArray* sorts) {
  if (sorts->Size() < 2) ScriptError(sorts, "A list of offers needs a sort");
  for (const DataNode& sort : sorts->Nodes(1)) {
    mSorts.push_back(std::make_unique<StoreSort>(sort.Array(sorts)));
  }
}

DataNode OfferProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OfferProvider> kMessages{
      {"shortcut_groups", &OfferProvider::OnShortcutGroups},
      {"current_sort", [](OfferProvider& self) { return self.CurrentSort().SortName(); }},
      {"set_sort", &OfferProvider::SetSort},
      {"next_sort", &OfferProvider::NextSort},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

std::vector<Symbol> OfferProvider::GetSorts() const {
  std::vector<Symbol> names;
  for (const auto& sort : mSorts) names.push_back(sort->SortName());
  return names;
}

void OfferProvider::SetSort(Symbol name) {
  const auto found = std::ranges::find(mSorts, name, &StoreSort::SortName);
  if (found == mSorts.end()) return;
  mCurrentSort = found - mSorts.begin();
  ApplySort();
}

void OfferProvider::NextSort() {
  mCurrentSort = (mCurrentSort + 1) % mSorts.size();
  ApplySort();
}

std::vector<Symbol> OfferProvider::GetShortcuts() const {
  const DataArray* groups = CurrentSort().TypeDef()->FindArray("shortcut_groups", false);
  if (!groups) return GetRepresentedShortcuts();
  std::vector<Symbol> shortcuts;
  for (const DataNode& group : groups->Nodes(1)) shortcuts.push_back(group.ForceSym(groups));
  return shortcuts;
}

std::vector<Symbol> OfferProvider::GetActiveShortcuts() const {
  std::vector<Symbol> shortcuts = GetRepresentedShortcuts();
  std::erase_if(shortcuts, [this](Symbol shortcut) { return !AllowActiveShortcut(shortcut); });
  return shortcuts;
}

DataArrayPtr OfferProvider::OnShortcutGroups() const {
  const DataArrayPtr groups = DataArray::New();
  for (Symbol shortcut : GetShortcuts()) groups->Append(shortcut);
  return groups;
}

String OfferTokenProvider::Text(int, int data, Symbol) const { return Localize(mTokens[data]); }

void GroupProvider::InitData(RndDir*) {
  mTokens = mOwner.GetShortcuts();
  mActive = mOwner.GetActiveShortcuts();
}

bool GroupProvider::IsActive(int data) const {
  return std::ranges::count(mActive, mTokens[data]) > 0;
}
