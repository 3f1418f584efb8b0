#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/obj/Object.h"

/// Makes the machines of a session meet before the front end goes on. One starts a lock, the others
/// answer whether their screens are ready, and the starter's screen is told "lock_step_complete".
/// Input is ignored meanwhile. Owned by NetSync; scripts know it as "lock_step_mgr".
class LockStepMgr : public Vtn::Object {
 public:
  LockStepMgr();
  ~LockStepMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Does nothing unless somebody plays here.
  void StartLock();
  bool InLock() const { return !mWaitList.empty() || mLockUser.has_value(); }
  /// The player of another machine who started the open lock.
  std::optional<int> LockUser() const { return mLockUser; }

  void OnStartLockMsg(int starter);
  void OnLockResponseMsg(bool ready, std::span<const int> players);
  void OnEndLockMsg() { ReleaseLockFromUser(); }

 private:
  void RemoveFromWaitList(std::span<const int> players);
  void ReleaseLock();
  void ReleaseLockFromUser();
  bool OnRemotePlayerLeft(int player);

  std::vector<int> mWaitList;  ///< The players who have yet to answer this machine.
  bool mAllReady = true;
  std::optional<int> mLockUser;
};

extern LockStepMgr* TheLockStepMgr;
