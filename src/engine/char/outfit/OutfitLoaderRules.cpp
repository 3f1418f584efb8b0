// Which outfit of each category shows.

#include <algorithm>

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"

void OutfitLoader::Category::Reset() {
  mSelected = mDesired = mShown = mCurrent = kNone;
  mBusy = false;
  mDirty = true;
  for (Outfit& outfit : mOutfits) {
    outfit.hideCount = outfit.definition->FindArray("hidden", false) ? 1 : 0;
    outfit.excludeCount = 0;
  }
}

bool OutfitLoader::Category::CanShow(int index, bool force) const {
  if (index == kNone) return true;
  const Outfit& outfit = mOutfits[index];
  return outfit.hideCount <= 0 && (force || outfit.excludeCount <= 0);
}

bool OutfitLoader::Category::IsMatch(const DataArray* side) const {
  const auto namesShownOutfit = [&](const DataNode& name) {
    return GetOutfitIndex(name) == mShown;
  };
  return mShown != kNone && std::ranges::any_of(side->Nodes(), [&](const DataNode& node) {
           const DataArrayPtr entry = node.Array(side);
           return entry->Sym(0) == Name() &&
                  (entry->Size() == 1 || std::ranges::any_of(entry->Nodes(1), namesShownOutfit));
         });
}

void OutfitLoader::Reset() {
  for (Category& category : mCategories) category.Reset();
  SelectAll(0);
}

void OutfitLoader::SelectAll(int index) {
  for (Category& category : mCategories) {
    Select(&category, std::min(index, category.NumOutfits() - 1));
  }
}

void OutfitLoader::SetPrefab(const DataArray* prefab) {
  if (!prefab) return Warn("Trying to set prefab with no outfit:\n<null>");
  for (const DataNode& node : prefab->Nodes(1)) {
    const DataArray* pair = node.LiteralArray();
    if (pair && pair->Size() >= 2) {
      Select(pair->Node(0).LiteralText(), pair->Node(1).LiteralText());
    } else {
      Warn("%s: a prefab holds pairs of a category and an outfit", PathName(this));
    }
  }
}

void OutfitLoader::Select(Symbol category, Symbol outfit, int direction) {
  if (Category* found = RequireCategory(category)) {
    Select(found, found->GetOutfitIndex(outfit), direction);
  }
}

void OutfitLoader::Select(Category* category, int index, int direction) {
  category->mSelected = category->Holds(index) ? index : kNone;
  category->mDesired = kNone;
  if (TryShow(category, category->mSelected, direction, true) && category->mShown != kNone) {
    category->mSelected = category->mShown;
  }
}

/// Returns false when an outfit had to be given up again, because of the rules that it set off.
bool OutfitLoader::TryShow(Category* category, int index, int direction, bool force) {
  if (category->mBusy) return true;
  const ScopedValue busy(category->mBusy, true);
  const int count = category->NumOutfits();
  const int step = direction > 0 ? 1 : count - 1;
  const int start = index;
  for (bool firstTry = true;; firstTry = false) {
    while (!category->CanShow(index, force)) {
      index = (index + step) % count;
      if (index == start) index = kNone;
    }
    if (index != category->mShown) Show(category, index);
    if (category->CanShow(index, force)) return firstTry;
  }
}

void OutfitLoader::Show(Category* category, int index) {
  Touched touched;
  ChangeRestrictions(category, -1, touched);
  category->mShown = index;
  category->mDirty = true;
  ChangeRestrictions(category, 1, touched);
  ReshowChanged(touched);
}

void OutfitLoader::ReshowChanged(const Touched& touched) {
  for (Category* category : touched) {
    const int wanted = category->mDesired != kNone ? category->mDesired : category->mSelected;
    TryShow(category, wanted, 1, false);
  }
}

void OutfitLoader::ChangeRestrictions(Category* category, int delta, Touched& touched) {
  if (category->mShown == kNone) return;
  const DataArray* outfit = category->mOutfits[category->mShown].definition;
  UpdateHide(outfit->FindArray("hide", false), delta, touched);
  UpdateHide(outfit->FindArray("unhide", false), -delta, touched);
  UpdateExclude(category, delta, touched);
  UpdateDesire(outfit->FindArray("desire", false), delta, touched);
}

void OutfitLoader::UpdateHide(const DataArray* entries, int delta, Touched& touched) {
  if (!entries) return;
  for (const DataNode& entry : entries->Nodes(1)) {
    Restrict(entry.Array(entries), &Outfit::hideCount, delta, touched);
  }
}

void OutfitLoader::UpdateExclude(Category* category, int delta, Touched& touched) {
  if (!mExclusions) return;
  for (const DataNode& node : mExclusions->Nodes(1)) {
    const DataArrayPtr rule = node.Array(mExclusions);
    const DataArrayPtr first = rule->Array(0);
    const DataArrayPtr second = rule->Array(1);
    if (category->IsMatch(first)) {
      Exclude(second, delta, touched);
    } else if (category->IsMatch(second)) {
      Exclude(first, delta, touched);
    }
  }
}

void OutfitLoader::Exclude(const DataArray* side, int delta, Touched& touched) {
  for (const DataNode& entry : side->Nodes()) {
    Restrict(entry.Array(side), &Outfit::excludeCount, delta, touched);
  }
}

void OutfitLoader::UpdateDesire(const DataArray* pairs, int delta, Touched& touched) {
  if (!pairs) return;
  for (const DataNode& node : pairs->Nodes(1)) {
    const DataArrayPtr pair = node.Array(pairs);
    if (Category* category = Touch(pair->Sym(0), touched)) {
      category->mDesired = delta < 0 ? kNone : RequireOutfit(*category, pair->Node(1));
    }
  }
}

/// `entry` is (category outfit...), or (category) for all its outfits.
void OutfitLoader::Restrict(const DataArray* entry, int Outfit::*count, int delta,
                            Touched& touched) {
  Category* category = Touch(entry->Sym(0), touched);
  if (!category) return;
  if (entry->Size() == 1) {
    for (Outfit& outfit : category->mOutfits) outfit.*count += delta;
  }
  for (const DataNode& outfit : entry->Nodes(1)) {
    const int index = RequireOutfit(*category, outfit);
    if (index != kNone) category->mOutfits[index].*count += delta;
  }
}

OutfitLoader::Category* OutfitLoader::Touch(Symbol name, Touched& touched) {
  Category* category = RequireCategory(name);
  if (category && std::ranges::count(touched, category) == 0) touched.push_back(category);
  return category;
}

int OutfitLoader::RequireOutfit(const Category& category, const DataNode& outfit) const {
  const int index = category.GetOutfitIndex(outfit);
  if (category.Holds(index)) return index;
  Warn("%s: a rule names an outfit that %s does not have", PathName(this), category.Name());
  return kNone;
}
