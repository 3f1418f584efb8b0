#pragma once

#include "engine/obj/Object.h"
#include "engine/os/user/OnlineService.h"
#include "game/net/session/JobMgr.h"

/// Tells the online service who a pad's friends are, if they have changed since it was last told.
/// The gateway's job queue owns it.
class UpdateFriendsListJob : public Job, public Vtn::Object {
 public:
  explicit UpdateFriendsListJob(int pad) : mPad(pad) {}

  DataNode Handle(DataArray* msg, bool warn) override;
  void Start() override;
  bool IsFinished() override { return mFinished; }
  void Cancel(Vtn::Object*) override {}

  /// A digest of the friends' names, which the profile keeps.
  static int GetFriendsListToken(const std::vector<Friend>& friends);

 private:
  bool OnFriendsListed(bool success);
  bool OnUploaded(bool success);

  int mPad = 0;
  std::vector<Friend> mFriends;
  bool mFinished = false;
};
