#pragma once

#include <cstdint>

#include "engine/obj/Object.h"
#include "engine/os/user/OnlineID.h"

/// A player's seat, on this machine or another. The user manager owns it.
class User : public virtual Vtn::Object {
 public:
  static constexpr uint32_t kNoMachine = 0xffffffff;

  OBJ_CLASS_NAME("User")
  explicit User(int userNum) : mUserNum(userNum) {}

  /// Also the player's id in a session.
  int UserNum() const { return mUserNum; }
  /// For the user manager, when it exchanges two seats.
  void SetUserNum(int userNum) { mUserNum = userNum; }
  /// -1 when the user holds no pad.
  int GetPadNum() const;

  const String& UserName() const { return mUserName; }
  void SetUserName(std::string_view name) { mUserName = name; }
  const OnlineID& GetOnlineID() const { return mOnlineID; }
  /// Takes the name and identity of whoever is on the user's pad, if it has one.
  void UpdateOnlineID();

  /// The station of the machine that the player sits at.
  uint32_t MachineID() const { return mMachineID; }
  void SetMachineID(uint32_t id) { mMachineID = id; }
  bool IsReady() const { return mReady; }
  /// Also tells the user-ready callback.
  void SetReady(bool ready);

  virtual void Reset();
  /// `mask` chooses among a subclass's fields; these always go.
  virtual void SyncSave(BinStream& out, uint32_t mask) const;
  virtual void SyncLoad(BinStream& in, uint32_t mask);

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  int mUserNum = 0;
  uint32_t mMachineID = kNoMachine;
  bool mReady = false;
  String mUserName;
  OnlineID mOnlineID;
};

/// Null for none.
using UserReadyCallback = void (*)(int userNum, bool ready);
void SetUserReadyCallbackFunction(UserReadyCallback callback);
