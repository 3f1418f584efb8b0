#pragma once

#include "engine/obj/Object.h"

class User;

/// What the engine needs of the game's user manager, which derives from this and installs itself.
class UserMgr : public virtual Vtn::Object {
 public:
  /// Uninstalls it.
  ~UserMgr() override;

  /// Null for a number that no user has.
  virtual User* GetUser(int userNum) const = 0;
  virtual int MaxUsers() const = 0;
  virtual void SwapUsers(int a, int b) = 0;

  User* GetUserFromPadNum(int pad) const;

  DataNode Handle(DataArray* msg, bool warn) override;
};

/// Null while none is installed; button messages then carry no user object.
extern UserMgr* TheUserMgr;
void SetTheUserMgr(UserMgr* manager);
