#include "engine/char/outfit/OutfitLoader.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/file/File.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"

namespace {

constexpr int kRevision = 3;

/// A category as a scene record holds it.
struct StoredCategory {
  struct Counts {
    int8_t hide = 0;
    int8_t exclude = 0;
  };

  void Load(BinStream& in, int rev) {
    in >> selected >> shown;
    if (rev == 2) in.ReadString();
    outfits.resize(in.CheckCount(in.Get<int16_t>(), sizeof(Counts)));
    for (Counts& counts : outfits) {
      if (rev < 2) in.Skip(1);
      in >> counts.hide >> counts.exclude;
    }
  }

  int8_t selected = 0;
  int8_t shown = 0;
  std::vector<Counts> outfits;
};

}  // namespace

void OutfitLoader::Category::Define(DataArray* definition) {
  mDefinition = definition;
  mPath = definition->FindOr("path", String());
  mOutfits.clear();
  for (const DataNode& outfit : definition->FindArray("outfits")->Nodes(1)) {
    mOutfits.push_back({outfit.Array(definition)});
  }
}

Symbol OutfitLoader::Category::OutfitName(int index) const {
  return Holds(index) ? mOutfits[index].Name() : kNoneName;
}

DataArrayPtr OutfitLoader::Category::OutfitList() const {
  DataArrayPtr names = DataArray::New();
  for (const Outfit& outfit : mOutfits) names->Append(outfit.Name());
  return names;
}

int OutfitLoader::Category::GetOutfitIndex(const DataNode& outfit) const {
  if (outfit.Type() == kDataInt) return outfit.Int();
  const auto found = std::ranges::find(mOutfits, outfit.ForceSym(), &Outfit::Name);
  return found == mOutfits.end() ? kNone : static_cast<int>(found - mOutfits.begin());
}

void OutfitLoader::Category::Clear(bool markDirty) {
  while (!mObjects.empty()) delete mObjects.front();
  mDirty |= markDirty;
}

void OutfitLoader::Category::SetAllowShowing(bool show) {
  if (show == mAllowShowing || mObjects.empty()) return;
  mAllowShowing = show;
  for (Vtn::Object* object : mObjects) {
    if (auto* drawable = dynamic_cast<RndDrawable*>(object)) drawable->SetShowing(show);
  }
}

void OutfitLoader::Category::SelectAndLoad(Symbol outfit) {
  auto& loader = dynamic_cast<OutfitLoader&>(*mObjects.Owner());
  loader.Select(this, GetOutfitIndex(outfit));
  loader.StartLoad(true);
}

bool OutfitLoader::Category::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Category> kProperties{
      {"name", &Category::Name},
      {"selected_outfit", [](Category& self) { return self.OutfitName(self.mSelected); },
       &Category::SelectAndLoad},
      {"shown_outfit", [](Category& self) { return self.OutfitName(self.mShown); }},
      {"desired_outfit", [](Category& self) { return self.OutfitName(self.mDesired); }},
      {"path", [](Category& self) { return self.mPath; }},
      {"list_outfits", &Category::OutfitList},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

OutfitLoader* OutfitLoader::FirstIn(ObjectDir* dir) { return *ObjDirItr<OutfitLoader>(dir, true); }

OutfitLoader::~OutfitLoader() { Clear(); }

void OutfitLoader::SetTypeDef(DataArray* def) {
  if (def) {
    DataVarScope scope;
    scope.Set(DataVariable("me"), Dir());
    DropRequests();
    mExclusions = def->FindArray("exclusions", false);
    const std::span<const DataNode> definitions = def->FindArray("category")->Nodes(1);
    mCategories.resize(definitions.size());
    for (size_t i = 0; i < definitions.size(); ++i) {
      mCategories[i].Define(definitions[i].Array(def));
    }
    Reset();
  }
  Vtn::Object::SetTypeDef(def);
}

void OutfitLoader::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const OutfitLoader*>(from);
  if (!source || source == this) return;
  DropRequests();
  mExclusions = source->mExclusions;
  mDirectory = source->mDirectory;
  mCategories = source->mCategories;
}

int OutfitLoader::FindCategoryIndex(Symbol name) const {
  const auto found = std::ranges::find(mCategories, name, &Category::Name);
  return found == mCategories.end() ? -1 : static_cast<int>(found - mCategories.begin());
}

OutfitLoader::Category* OutfitLoader::FindCategory(Symbol name) {
  const int index = FindCategoryIndex(name);
  return index < 0 ? nullptr : &mCategories[index];
}

OutfitLoader::Category* OutfitLoader::RequireCategory(Symbol name) {
  Category* category = FindCategory(name);
  if (!category) Warn("%s has no category \"%s\"", PathName(this), name);
  return category;
}

int OutfitLoader::FindOutfitIndex(Symbol category, Symbol outfit) {
  const Category* found = RequireCategory(category);
  return found ? found->GetOutfitIndex(outfit) : kNone;
}

void OutfitLoader::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mDirectory << static_cast<int16_t>(mCategories.size());
  for (const Category& category : mCategories) {
    out << static_cast<int8_t>(category.mSelected) << static_cast<int8_t>(category.mShown)
        << static_cast<int16_t>(category.NumOutfits());
    for (const Outfit& outfit : category.mOutfits) {
      out << static_cast<int8_t>(outfit.hideCount) << static_cast<int8_t>(outfit.excludeCount);
    }
  }
}

void OutfitLoader::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  mDirectory = FilePath(in.ReadString());
  LoadCategories(in, rev);
  if (!in.Fail()) StartLoadInternal(true, true);
}

void OutfitLoader::LoadCategories(BinStream& in, int rev) {
  std::vector<StoredCategory> stored(in.CheckCount(in.Get<int16_t>()));
  for (StoredCategory& category : stored) category.Load(in, rev);
  if (stored.size() != mCategories.size()) {
    // A scene that stores no selection leaves it to the type.
    if (!stored.empty()) Warn("%s was saved with other categories", PathName(this));
    return Reset();
  }

  bool outfitsAreGone = false;
  for (size_t i = 0; i < stored.size(); ++i) {
    Category& category = mCategories[i];
    if (std::ssize(stored[i].outfits) > category.NumOutfits()) {
      Warn("%s was saved with more outfits in %s", PathName(this), category.Name());
      outfitsAreGone = true;
    }
    category.mDirty = true;
    category.mSelected = category.Holds(stored[i].selected) ? stored[i].selected : kNone;
    category.mShown = category.Holds(stored[i].shown) ? stored[i].shown : kNone;
    stored[i].outfits.resize(category.NumOutfits());
    for (int j = 0; j < category.NumOutfits(); ++j) {
      category.mOutfits[j].hideCount = stored[i].outfits[j].hide;
      category.mOutfits[j].excludeCount = stored[i].outfits[j].exclude;
    }
  }
  if (!outfitsAreGone) return;

  // The stored counts include the rules of outfits that no longer exist.
  Reset();
  for (size_t i = 0; i < stored.size(); ++i) {
    Select(&mCategories[i], std::min<int>(stored[i].selected, mCategories[i].NumOutfits() - 1));
  }
}

Symbol OutfitLoader::OutfitNameOf(Symbol category, int Category::*which) {
  const Category* found = RequireCategory(category);
  return found ? found->OutfitName(found->*which) : kNoneName;
}

DataArrayPtr OutfitLoader::ListCategories() const {
  DataArrayPtr names = DataArray::Of({Symbol()});
  for (const Category& category : mCategories) names->Append(category.Name());
  return names;
}

void OutfitLoader::Validate() {
  for (const Category& category : mCategories) {
    for (const Outfit& outfit : category.mOutfits) {
      const FilePath file = CreatePath(category, outfit.Name());
      if (file.Empty() || FileGetStat(file)) continue;
      Warn("%s: %s of the category %s is missing", PathName(this), file.Str(), category.Name());
    }
  }
}

DataNode OutfitLoader::Handle(DataArray* msg, bool warn) {
  using Self = OutfitLoader;
  static const MessageTable<Self> kMessages{
      {"shown_index",
       [](Self& self, Symbol name) {
         const Category* category = self.RequireCategory(name);
         return category ? category->Shown() : kNone;
       }},
      {"shown_name",
       [](Self& self, Symbol category) { return self.OutfitNameOf(category, &Category::mShown); }},
      {"current_name",
       [](Self& self, Symbol category) {
         return self.OutfitNameOf(category, &Category::mCurrent);
       }},
      {"find_category_index", &Self::FindCategoryIndex},
      {"find_outfit_index", &Self::FindOutfitIndex},
      {"list_categories", &Self::ListCategories},

      {"select", [](Self& self, Symbol category, Symbol outfit) { self.Select(category, outfit); }},
      {"select_all", &Self::SelectAll},
      {"set_prefab",
       [](Self& self, const DataNode& prefab) { self.SetPrefab(prefab.LiteralArray()); }},
      {"reset", &Self::Reset},

      {"start_load",
       [](Self& self, std::optional<bool> async) { self.StartLoad(async.value_or(true)); }},
      {"clear", &Self::Clear},
      {"validate", &Self::Validate},
      // These two are kept for old scripts, and do nothing.
      {"merge_back", [](Self&) {}},
      {"is_loading", [](Self&) { return false; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool OutfitLoader::SyncCategories(DataNode& value, DataArray* path, int index, PropOp op) {
  const size_t count = mCategories.size();
  const bool handled = PropSync(mCategories, value, path, index, op);
  if (mCategories.size() != count) {
    // Requests name their categories by position.
    DropRequests();
    for (Category& category : mCategories) category.mDirty |= category.mShown != category.mCurrent;
  }
  return handled;
}

bool OutfitLoader::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<OutfitLoader> kProperties{
      {"directory", &OutfitLoader::mDirectory},
      {"categories", &OutfitLoader::SyncCategories},
      {"disable_all", [](OutfitLoader&) -> bool& { return sDisableAll; }},
      {"merge_back_obj", &OutfitLoader::mMergeBackObj},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
