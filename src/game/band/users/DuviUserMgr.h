#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/os/user/UserMgr.h"
#include "game/band/users/DuviUser.h"

class DuviUserProvider;

inline constexpr int kMaxUsers = 4;

/// Conditions that a user must meet, to be combined. A remote user has no controller, account or
/// storage here.
enum UserFilter : int {
  kUserRemote = 0x1,
  kUserLocal = 0x2,
  kUserNotParticipating = 0x4,
  kUserParticipating = 0x8,
  kUserCannotSave = 0x10,
  kUserCanSave = 0x20,
  kUserDisconnected = 0x40,
  kUserConnected = 0x80,
  kUserNotGuitar = 0x100,
  kUserNotVocals = 0x200,
  kUserNotDrum = 0x400,
  kUserSignedIn = 0x800,
  kUserOnlinePrivilege = 0x1000,
};

/// The conditions that rule out the other kinds of controller.
int UserFilterFor(ControllerType type);

/// Owns the four users and knows each one's slot: a user takes part exactly when it has one. Lists
/// are in the order of user numbers unless they say otherwise. Scripts know it as "user_mgr".
class DuviUserMgr : public UserMgr {
 public:
  using Users = std::vector<DuviUser*>;

  OBJ_CLASS_NAME("DuviUserMgr")
  DuviUserMgr();
  ~DuviUserMgr() override;

  User* GetUser(int userNum) const override { return GetDuviUser(userNum); }
  /// Null for a number that no user has.
  DuviUser* GetDuviUser(int userNum) const;
  int MaxUsers() const override { return kMaxUsers; }
  int GetMaxNumUsers() const { return kMaxUsers; }
  /// Exchanges the users' numbers and pads. The slots stay with the numbers.
  void SwapUsers(int a, int b) override;

  /// kNoSlot too for a number that no user has.
  int GetSlot(int userNum) const;
  void SetSlot(int userNum, int slot);
  void ResetSlot(int userNum) { SetSlot(userNum, kNoSlot); }
  void ResetSlots() { mSlots.fill(kNoSlot); }
  bool IsParticipating(int userNum) const { return GetSlot(userNum) != kNoSlot; }
  /// The lowest user number with that slot, or -1.
  int GetPlayerFromSlot(int slot) const;
  DuviUser* GetUserFromSlot(int slot) const;
  int MaxSlot() const;
  int GetNumParticipants() const;
  bool IsMultiplayerGame() const { return GetNumParticipants() > 1; }
  int GetNumLocalPlayers() const { return CountDuviUsers(kUserLocal | kUserParticipating); }
  /// The participant that `index` others come before; user 0 when there is none.
  DuviUser* GetParticipantConfig(int index) const;
  /// The participants in the order of their slots.
  Users ListParticipantConfigs() const;
  std::vector<int> GetLocalParticipantNums() const;

  /// Those who meet every UserFilter in `filter`.
  Users GetDuviUsers(int filter = 0) const;
  int CountDuviUsers(int filter) const;
  Users GetParticipatingDuviUsers() const { return GetDuviUsers(kUserParticipating); }
  Users GetLocalParticipants() const { return GetDuviUsers(kUserLocal | kUserParticipating); }
  Users GetLocalDuviUsers() const { return GetDuviUsers(kUserLocal); }
  Users GetLocalNonParticipantsWithAnyController() const {
    return GetLocalNonParticipantsWithControllerType(kControllerNone);
  }
  Users GetLocalNonParticipantsWithControllerType(ControllerType type) const;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  std::array<std::unique_ptr<DuviUser>, kMaxUsers> mUsers;
  std::array<int, kMaxUsers> mSlots{};
  std::unique_ptr<DuviUserProvider> mProvider;
};

extern DuviUserMgr* TheDuviUserMgr;

/// Makes TheDuviUserMgr, which is also the engine's TheUserMgr.
void DuviUserMgrInit();
void DuviUserMgrTerminate();
