#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "engine/obj/Object.h"

class DataLoader;
class Loader;

/// Where a piece of content lies. Song records carry these numbers.
enum ContentLocT : int { kLocationPack = 1, kLocationDisc = 2 };

/// Finds the content on the disc and in the player's packs, and hands it to those who listen for
/// it. A pack is a folder in "packs" of the user's data folder, laid out like the disc; it can be
/// read for as long as it is there. Scripts know the manager as "content_mgr".
class ContentMgr : public virtual Vtn::Object {
 public:
  /// A listener. It unregisters before it dies, which it may do from inside a notification.
  class Callback {
   public:
    virtual ~Callback() = default;

    /// It wants the script files of this name in these folders of each root, at any depth. With no
    /// name it only listens.
    virtual const char* ContentPattern() { return ""; }
    virtual const char* ContentDir() { return "."; }
    virtual const char* ContentDirAlt() { return nullptr; }

    // A refresh, in order.
    virtual void ContentStarted() {}
    /// False passes over the pack.
    virtual bool ContentDiscovered(Symbol /*pack*/) { return true; }
    virtual void ContentMountBegun(int /*packs*/) {}
    virtual void ContentMounted(const char* /*pack*/, const char* /*folder*/) {}
    virtual void ContentAllMounted() {}
    /// The loader is a DataLoader that holds data. A pack's is not to be trusted.
    virtual void ContentLoaded(Loader*, ContentLocT, Symbol /*pack*/) {}
    virtual void ContentFailed(const char* /*pack*/) {}
    virtual void ContentDone() {}
  };

  static void Init();
  static void Terminate();
  /// Where the packs are.
  static String PacksFolder();

  ContentMgr();
  ~ContentMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Its record in the saved game is an array that is read and written back. Packs are found anew
  /// in each run, so nothing is ever put in it.
  void Save(BinStream& out) override { out << mSavedData; }
  void Load(BinStream& in) override { in >> mSavedData; }

  void RegisterCallback(Callback* callback);
  void UnregisterCallback(Callback* callback);

  /// Looks for everything anew; Poll then delivers it over the next frames.
  void StartRefresh();
  /// The same, and done when it returns.
  void RefreshNow();
  /// Once a frame, after the loaders.
  void Poll();
  bool RefreshInProgress() const { return mRefreshing; }
  bool RefreshDone() const { return !mRefreshing; }

  /// Packs need no mounting, so whatever a refresh has found can be read.
  bool IsMounted(Symbol /*content*/) const { return true; }
  bool MountContent(Symbol content) { return IsMounted(content); }

 private:
  /// A file on its way to the listener that asked for it.
  struct Delivery {
    Callback* callback = nullptr;
    std::unique_ptr<DataLoader> loader;
    Symbol pack;  ///< Empty for the disc.
  };

  template <class Notify>
  void ForEachCallback(Notify notify);
  void Search(Callback& callback, std::string_view root, Symbol pack);
  void Deliver(const Delivery& delivery);

  std::vector<Callback*> mCallbacks;
  std::deque<Delivery> mDeliveries;
  bool mRefreshing = false;
  DataArrayPtr mSavedData;
};

extern ContentMgr* TheContentMgr;
