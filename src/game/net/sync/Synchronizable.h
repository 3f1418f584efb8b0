#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/system/String.h"

class BinStream;

/// The mix-in of an object that shows the same state on every console of a session. The one with
/// sync permission marks it dirty, and the sync store sends it to the others.
class Synchronizable {
 public:
  static constexpr uint32_t kSyncAll = 0xffffffff;

  /// Publishes it, unless the tag is empty.
  explicit Synchronizable(std::string_view tag);
  Synchronizable(const Synchronizable&) = delete;
  virtual ~Synchronizable();

  virtual void SyncSave(BinStream& out, uint32_t mask) const = 0;
  virtual void SyncLoad(BinStream& in, uint32_t mask) = 0;
  virtual bool HasSyncPermission() const = 0;
  virtual void OnSynchronizing(uint32_t) {}
  virtual void OnSynchronized(uint32_t) {}

  void Publish(std::string_view tag);
  void Unpublish();
  const String& GetUniqueTag() const { return mTag; }
  /// Without sync permission this is reported and changes nothing.
  void SetSyncDirty(uint32_t mask);
  void AddDirtyPlayer(int player) { mDirtyPlayers.push_back(player); }
  void SynchronizeIfDirty();

 private:
  uint32_t mDirtyMask = 0;
  std::vector<int> mDirtyPlayers;
  String mTag;
};
