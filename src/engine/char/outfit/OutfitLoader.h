#pragma once

#include <deque>
#include <vector>

#include "engine/obj/DirLoader.h"
#include "engine/obj/MergeDirs.h"
#include "engine/obj/ObjPtr.h"

/// Dresses the directory that it lives in, usually a character. Its script type lists a wardrobe:
///
///   (category
///     (hats (outfits (cap (hide (hair))) (crown (hidden))))
///     (hair (path "char/hair") (outfits (bob) (braid (unhide (hats crown)) (desire (hats
///     crown))))))
///   (exclusions (((hats cap)) ((hair braid))))
///
/// A caller selects an outfit in each category, and the rules of the outfits that show decide
/// whether it gets it. StartLoad then merges the scene <directory>/<category>/<outfit>.vesk of each
/// category that has changed into the directory, in place of what the category brought before.
class OutfitLoader : public virtual Vtn::Object, public DirLoader::Callback, public MergeFilter {
 public:
  OBJ_CLASS_NAME("OutfitLoader")

  /// The index, and the name, of the empty outfit.
  static constexpr int kNone = -1;
  static constexpr char kNoneName[] = "none";

  struct Outfit {
    Symbol Name() const { return definition->Sym(0); }

    DataArrayPtr definition;
    int hideCount = 0;     ///< Above 0 it cannot show.
    int excludeCount = 0;  ///< Above 0 it shows only when it is selected just then.
  };

  class Category {
   public:
    explicit Category(Vtn::Object* loader) : mObjects(loader) {}

    Symbol Name() const { return mDefinition ? mDefinition->Sym(0) : Symbol(); }
    int NumOutfits() const { return static_cast<int>(mOutfits.size()); }
    Symbol OutfitName(int index) const;
    DataArrayPtr OutfitList() const;
    /// Of an outfit's name, or kNone. An integer is its own answer.
    int GetOutfitIndex(const DataNode& outfit) const;

    /// What the caller chose, what the rules let show, and what has been merged so far.
    int Selected() const { return mSelected; }
    int Shown() const { return mShown; }
    int Current() const { return mCurrent; }
    /// What the current outfit has added to the directory.
    const ObjPtrList<Vtn::Object>& Objects() const { return mObjects; }

    /// Has the next start load it again.
    void MarkDirty() { mDirty = true; }
    /// Deletes its objects.
    void Clear(bool markDirty);
    void SetAllowShowing(bool show);

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

   private:
    friend OutfitLoader;

    void Define(DataArray* definition);
    void Reset();
    bool Holds(int index) const { return index >= 0 && index < NumOutfits(); }
    /// With `force`, exclusions do not count.
    bool CanShow(int index, bool force) const;
    bool IsMatch(const DataArray* side) const;
    void SelectAndLoad(Symbol outfit);

    DataArrayPtr mDefinition;
    String mPath;  ///< Where its folder is, if not in the loader's directory.
    std::vector<Outfit> mOutfits;
    int mSelected = kNone;
    int mDesired = kNone;  ///< By another category's outfit; it goes before the selected one.
    int mShown = kNone;
    int mCurrent = kNone;
    bool mBusy = false;  ///< TryShow is at work on it.
    bool mDirty = true;
    bool mAllowShowing = true;
    ObjPtrList<Vtn::Object> mObjects;
  };

  /// While set, no loader merges what it has loaded.
  static inline bool sDisableAll = false;

  /// The first one in the directory or its subdirectories, or null.
  static OutfitLoader* FirstIn(ObjectDir* dir);

  OutfitLoader() = default;
  ~OutfitLoader() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void SetTypeDef(DataArray* def) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  /// Also starts to load every category.
  void Load(BinStream& in) override;

  std::span<Category> Categories() { return mCategories; }
  /// -1 and null when there is none.
  int FindCategoryIndex(Symbol name) const;
  Category* FindCategory(Symbol name);
  int FindOutfitIndex(Symbol category, Symbol outfit);

  // Selecting, which loads nothing. An outfit that may not show gives way to the next that may,
  // forwards for a `direction` above 0.

  /// Selects the first outfit everywhere.
  void Reset();
  /// An unknown outfit selects none; an unknown category is reported.
  void Select(Symbol category, Symbol outfit, int direction = 1);
  void Select(Category* category, int index, int direction = 1);
  /// (key (category outfit) ...). Nothing in it is evaluated.
  void SetPrefab(const DataArray* prefab);

  // Loading

  /// While an earlier start is still loading, this one only joins it and does not wait.
  void StartLoad(bool async) { StartLoadInternal(async, false); }
  bool IsLoading() const { return !mPending.empty(); }
  void WaitUntilLoaded();
  /// Deletes all that it has merged and abandons what it is loading. The selections stay.
  void Clear();
  /// Empty for the empty outfit. The type's "create_path" may name another outfit's file.
  FilePath CreatePath(const Category& category, Symbol outfit);

 private:
  class NoneLoader;
  using Touched = std::vector<Category*>;

  struct LoaderDesc {
    FilePath file;
    int category = 0;
    int outfit = kNone;
  };

  /// Reports a category that is not there.
  Category* RequireCategory(Symbol name);
  Symbol OutfitNameOf(Symbol category, int Category::*which);
  void SelectAll(int index);
  DataArrayPtr ListCategories() const;
  void Validate();
  bool SyncCategories(DataNode& value, DataArray* path, int index, PropOp op);
  void LoadCategories(BinStream& in, int rev);

  // The rules. A `delta` of 1 applies those of the shown outfit and -1 withdraws them; the
  // categories that this affects are added to `touched`.
  bool TryShow(Category* category, int index, int direction, bool force);
  void Show(Category* category, int index);
  void ReshowChanged(const Touched& touched);
  void ChangeRestrictions(Category* category, int delta, Touched& touched);
  void UpdateHide(const DataArray* entries, int delta, Touched& touched);
  void UpdateExclude(Category* category, int delta, Touched& touched);
  void Exclude(const DataArray* side, int delta, Touched& touched);
  void UpdateDesire(const DataArray* pairs, int delta, Touched& touched);
  void Restrict(const DataArray* entry, int Outfit::*count, int delta, Touched& touched);
  Category* Touch(Symbol name, Touched& touched);
  int RequireOutfit(const Category& category, const DataNode& outfit) const;

  // The queue
  void StartLoadInternal(bool async, bool noSync);
  void MergeVeskFile(int category);
  void LaunchNextLoader();
  void CancelLoader();
  void DropRequests();
  LoaderDesc EndRequest();
  void FinishLoading(DirLoader* loader) override;
  void FailedLoading(DirLoader* loader) override;
  void NoneFinishedLoading();
  void CheckDone();

  // Merging
  void Merge(ObjectDir& outfit, Category& category);
  Action Filter(Vtn::Object* from, Vtn::Object* to) override;
  Action FilterNamesake(Vtn::Object* from, Vtn::Object* to);
  void MergeCharacters();
  void ApplyColors(Symbol category);

  FilePath mDirectory;
  ObjVector<Category> mCategories{this};
  DataArrayPtr mExclusions;
  ObjPtr<Vtn::Object> mMergeBackObj{this};

  /// The front one is being loaded while there is an active loader.
  std::deque<LoaderDesc> mPending;
  /// It destroys itself after its callback, unless it is cancelled first.
  Loader* mActiveLoader = nullptr;
  bool mAsync = false;
  /// The directory is itself loading, and will sync its objects when it is done.
  bool mNoSync = false;

  // Only during a merge.
  ObjectDir* mIncoming = nullptr;
  Category* mIncomingCategory = nullptr;
};
