#pragma once

#include <memory>
#include <vector>

#include "engine/obj/SceneContainer.h"
#include "engine/os/load/Loader.h"

class BufStream;
class ObjectDir;

/// Loads a scene file into a directory, an object at a time. It makes every object before any reads
/// its record, so a record may name an object that comes later.
///
/// A scene loads whole or not at all: a file that is missing or damaged, or whose subdirectory or
/// proxy is, gives a warning that says why, and no directory.
///
/// Whoever makes a loader owns it, and destroying it cancels the load. Most code holds an ObjDirPtr
/// instead.
class DirLoader : public Loader, public std::enable_shared_from_this<DirLoader> {
 public:
  /// A loader with a callback is made with `new`, and destroys itself after its one call.
  class Callback {
   public:
    virtual ~Callback() = default;
    virtual void FinishLoading(DirLoader*) {}
    virtual void FailedLoading(DirLoader*) {}
  };

  /// Reads `stream`, if given, in place of the file. Fills `dir`, if given, which must be of the
  /// file's class; otherwise makes the directory.
  DirLoader(const FilePath& path, LoaderPos pos, Callback* callback = nullptr,
            BinStream* stream = nullptr, ObjectDir* dir = nullptr);
  ~DirLoader() override;

  /// Loads a scene at once. Null when it does not load.
  static std::unique_ptr<ObjectDir> LoadObjects(const FilePath& path, BinStream* stream = nullptr);
  /// The loader, at work or finished, through which references share the file; null when none.
  static DirLoader* Find(const FilePath& path) { return FindShared(path).get(); }
  /// The class of a scene file's root; empty when the file does not read.
  static Symbol GetDirClass(const FilePath& path);

  bool IsLoaded() const override { return mStage == kDone || mStage == kFailed; }
  bool Failed() const { return mStage == kFailed; }
  /// Loads what is left, and returns whether the scene loaded. Not for a loader with a callback.
  bool Finish();
  /// The directory that it is filling, or has filled and not handed over. May be null.
  const ObjectDir* PeekDir() const { return mDir; }
  /// Hands over the directory that it made, once. Null unless the load has succeeded.
  std::unique_ptr<ObjectDir> GetDir();

 protected:
  void PollLoading() override;

 private:
  friend class ObjectDir;
  friend class ObjDirPtrBase;

  enum Stage {
    kOpen,
    kCreateObjects,
    kPreLoadRoot,
    kLoadSubDirs,
    kLoadObjects,
    kPostLoadRoot,
    kDone,
    kFailed,
  };

  static std::shared_ptr<DirLoader> FindShared(const FilePath& path);

  void Work();
  // Each step returns the stage that comes next.
  Stage Step();
  Stage Open();
  Stage CreateRoot();
  Stage CreateObjects();
  Stage PreLoadRoot();
  Stage LoadSubDirs();
  Stage LoadObjects();
  Stage LoadObject(const SceneRecord& record);
  Stage LoadProxy();
  Stage PostLoadRoot();
  Stage Fail(std::string_view why);
  Stage FailRecord(const SceneRecord& record, const BinStream& in);

  void Conclude();
  void DropDir();
  void OnDirDeleted();

  Callback* mCallback = nullptr;
  BinStream* mStream = nullptr;
  ObjectDir* mDir = nullptr;
  bool mOwnsDir = false;
  bool mShared = false;

  Stage mStage = kOpen;
  /// A step is on the call stack.
  bool mWorking = false;
  String mError;
  /// The files whose loading led to this one's.
  std::vector<FilePath> mHolders;

  SceneContainer mScene;
  size_t mNextRecord = 0;
  /// The root's record stays open from its PreLoad to its PostLoad.
  std::unique_ptr<BufStream> mRootRecord;
  std::unique_ptr<DirLoader> mProxyLoader;
};
