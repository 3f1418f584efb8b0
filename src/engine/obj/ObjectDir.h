#pragma once

#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/os/file/FilePath.h"

class DirLoader;
class ObjDirPtrBase;
struct Transform;
template <class T>
class ObjDirPtr;

/// True while a proxy reads the root record of its own file. A class then leaves alone the values
/// that the holding scene has set, such as its placement.
extern bool gLoadingProxyFromDisk;

/// Named objects: what a scene file loads into. A directory deletes the objects still in it when it
/// goes, and itself stands in one of three places:
///
/// - a root is its own Dir(), and belongs to whoever loaded it;
/// - a proxy is an object of another directory, filled from a file of its own. Its objects are
///   private, so one file can be placed many times;
/// - a subdirectory is shared by the directories that list it, and its objects count as theirs.
class ObjectDir : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("ObjectDir")

  enum ViewportId : int { kPerspectiveViewport = 0, kCustomViewport = 7 };

  /// Where the objects live that every script reaches by name.
  static ObjectDir* sMainDir;

  /// Makes the main directory and teaches the load manager, which must exist, to load scenes.
  static void Init();
  static void Terminate();

  ObjectDir();
  ~ObjectDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  /// Copies the settings and not the objects; the copy of a proxy loads the same file.
  void Copy(const Vtn::Object* from, CopyType type) override;
  /// PreLoad, PostLoad and then, for a proxy, its file.
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  ObjectDir* DataDir() override { return this; }
  String FindPathName() const override;

  // Objects

  /// Searches here, then the subdirectories and, with `parentDirs`, the holding directories and the
  /// main one. "proxy/name" reaches into a proxy. Null when there is none.
  Vtn::Object* FindObject(std::string_view name, bool parentDirs = false);
  /// Null when there is no T of that name, which is reported if it is `required`.
  template <class T>
  T* Find(std::string_view name, bool required = true) {
    T* object = dynamic_cast<T*>(FindObject(name));
    if (!object && required) ReportMissing(name);
    return object;
  }
  /// Makes an object of the class registered under T's name, which this directory owns.
  template <class T>
  T* New(std::string_view name) {
    T* object = Vtn::Object::New<T>().release();
    object->SetName(name, this);
    return object;
  }
  /// A root counts itself.
  int NumObjects() const { return static_cast<int>(mObjects.size()); }
  void Reserve(int numObjects) { mObjects.reserve(numObjects); }
  /// The object whose name sorts next after `name`, or null. See ObjDirItr.
  Vtn::Object* ObjectAfter(std::string_view name);
  void DeleteObjects();
  /// Binds the directory to its objects again. Call it after adding or removing some.
  virtual void SyncObjects();

  // Subdirectories

  bool IsSubDir() const { return mIsSubDir; }
  virtual void SetSubDir();
  /// Takes a share of `dir`, which is deleted with its last holder. Refuses to make a cycle.
  void AppendSubDir(ObjectDir* dir);
  /// The loaded subdirectories that this one lists itself.
  std::vector<ObjectDir*> SubDirs() const;
  /// Walks the subdirectories at any depth, depth first and each once. Start `cursor` at 0; the
  /// walk ends with null.
  ObjectDir* NextSubDir(int& cursor) const;
  bool HasDirPtrs() const { return !mDirPtrs.empty(); }

  // Proxies

  bool IsProxy() const { return Dir() != this; }
  virtual const FilePath& ProxyFile() const { return mProxyFile; }
  /// Replaces a proxy's objects with those of the file, at once. With `keepObjects` it only notes
  /// the path. A root ignores this.
  virtual void SetProxyFile(const FilePath& path, bool keepObjects);

  // Loading

  /// The file that the objects came from.
  const FilePath& SceneFile() const { return mSceneFile; }
  /// The loader that is filling this directory; null once it has finished.
  DirLoader* ActiveLoader() const { return mActiveLoader; }
  bool IsLoading() const { return mActiveLoader != nullptr; }

  // How to look at the scene when nothing else says

  void SetCurViewport(ViewportId id, Vtn::Object* cam);
  /// The identity when the scene has no such viewport.
  Transform CurViewport() const;
  Vtn::Object* CurCam() const { return mCurCam; }

 protected:
  /// The object has just been named here. One from a scene file has not read its record yet.
  virtual void AddedObject(Vtn::Object*) {}
  /// The object is leaving, perhaps from its destructor, when it is only an Object: neither cast it
  /// nor convert other pointers to it. Remember each object as an Object* beforehand, or use
  /// ObjPtr.
  virtual void RemovingObject(Vtn::Object*) {}

 private:
  friend class Vtn::Object;
  friend class DirLoader;
  friend class ObjDirPtrBase;

  struct Entry {
    std::string_view name;
    Vtn::Object* object = nullptr;
  };

  /// Object calls these while it has the name that it is listed under.
  void AddEntry(Vtn::Object* object);
  void RemoveEntry(Vtn::Object* object);

  Vtn::Object* FindOwn(std::string_view name) const;
  Vtn::Object* FindBelow(std::string_view name);
  Vtn::Object* FindThroughProxy(std::string_view path);
  void ReportMissing(std::string_view name) const;
  void MoveAside(Vtn::Object* object);
  void CollectSubDirs(std::vector<ObjectDir*>& dirs) const;
  bool Reaches(const ObjectDir* dir) const;

  void LoadKeepingOverrides(BinStream& in);
  void LoadProxyFile();
  /// Runs PreLoad or PostLoad on a file's root record, as a root whatever holds this directory.
  void ReadAsRoot(void (Vtn::Object::*read)(BinStream&), BinStream& in);
  /// Does a step of the subdirectories' loading, and returns whether that is over.
  bool AdvanceSubDirs(BinStream& record);
  void Clear();

  DataNode OnIterate(DataArray* msg, bool subdirs);

  /// The keys view the objects' own names.
  std::unordered_map<std::string_view, Vtn::Object*> mObjects;
  /// mObjects by name, or empty until the next walk needs it.
  std::vector<Entry> mSorted;
  std::vector<ObjDirPtr<ObjectDir>> mSubDirs;
  std::vector<ObjDirPtrBase*> mDirPtrs;
  bool mIsSubDir = false;

  FilePath mProxyFile;
  FilePath mSceneFile;
  /// What the file calls its root. The objects still find it so when a holder has renamed it.
  String mNameInFile;
  DirLoader* mActiveLoader = nullptr;
  /// The finished loader through which others can share this directory.
  std::shared_ptr<DirLoader> mSharedLoader;

  std::vector<Transform> mViewports;
  ViewportId mCurViewport = kPerspectiveViewport;
  ObjPtr<Vtn::Object> mCurCam{this};
};
