#pragma once

#include <cstdint>
#include <map>
#include <string_view>
#include <vector>

class Synchronizable;
struct SyncObjMsg;

/// The published Synchronizable objects, in the order of their publication. Owned by Net; it does
/// not own them.
class SyncStore {
 public:
  SyncStore();
  ~SyncStore();

  /// Sends what is dirty.
  void Poll();

  void AddSyncObj(Synchronizable* object) { mObjects.push_back(object); }
  void RemoveSyncObj(const Synchronizable* object);
  /// Null, with a report, when nothing has that tag.
  Synchronizable* GetSyncObj(std::string_view tag) const;

  /// Has all that this machine owns sent to one player, or to everybody.
  void SyncPlayer(int player);
  void SyncAllPlayers();

  /// Loads the state that a machine has sent, as soon as that is for it to decide.
  void Receive(uint32_t machine, const SyncObjMsg& msg);
  void DropHeld();

 private:
  void LoadHeld();

  std::map<uint32_t, std::vector<SyncObjMsg>> mHeld;  ///< By machine.
  std::vector<Synchronizable*> mObjects;
};

extern SyncStore* TheSyncStore;
