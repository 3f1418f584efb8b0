#pragma once

#include <cstdint>
#include <vector>

#include "engine/system/String.h"

class BinStream;

/// The mix-in of objects that have the same state on every machine of a session. The one machine
/// with permission changes its copy and marks the parts dirty; once a frame, the sync store sends
/// them to the copies that the other machines have published under the same tag.
class Synchronizable {
 public:
  /// A subclass gives the bits of a mask their meaning.
  static constexpr uint32_t kSyncAll = 0xffffffff;

  /// The empty tag leaves the object unpublished.
  explicit Synchronizable(std::string_view tag);
  Synchronizable(const Synchronizable&) = delete;
  Synchronizable& operator=(const Synchronizable&) = delete;
  virtual ~Synchronizable();

  virtual void SyncSave(BinStream& out, uint32_t mask) const = 0;
  /// May fail the stream, and is then called again with the state that it had before.
  virtual void SyncLoad(BinStream& in, uint32_t mask) = 0;
  virtual bool HasSyncPermission() const = 0;
  /// Whether another machine may have it, and so write this copy.
  virtual bool IsWrittenBy(uint32_t machine) const;
  /// After the parts have been sent from here.
  virtual void OnSynchronizing([[maybe_unused]] uint32_t mask) {}
  /// After they have been loaded here.
  virtual void OnSynchronized([[maybe_unused]] uint32_t mask) {}

  void Publish(std::string_view tag);
  void Unpublish();
  const String& GetUniqueTag() const { return mTag; }

  /// Refused, with a report, without permission.
  void SetSyncDirty(uint32_t mask);
  /// The player's machine is to get a whole copy.
  void AddDirtyPlayer(int player) { mDirtyPlayers.push_back(player); }
  void SynchronizeIfDirty();

 private:
  uint32_t mDirtyMask = 0;
  std::vector<int> mDirtyPlayers;
  String mTag;
};
