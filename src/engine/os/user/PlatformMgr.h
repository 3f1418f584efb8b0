#pragma once

#include <cstdint>

#include "engine/obj/MsgSource.h"

class OnlineID;
class User;

/// Who is signed in, whether the machine is online, and whether the disc can be read. It announces
/// each change with a message of PlatformMsgs.h. Scripts know it as "platform_mgr".
class PlatformMgr : public MsgSource {
 public:
  OBJ_CLASS_NAME("PlatformMgr")

  /// `discFile` is what VerifyDisc reads; with none, the disc is taken to be there.
  static void Init(std::string_view discFile);
  static void Terminate();
  void Poll();

  // Accounts. Pad 0 starts out signed in. A null user, or one without a pad, has no account.

  bool IsSignedIn(int pad) const;
  bool IsUserSignedIn(const User* user) const;
  /// Bit n for pad n.
  void SetSigninMask(uint32_t pads);
  /// Whether the last change of sign-ins touched the user's pad.
  bool HasUserSigninChanged(const User* user) const;
  String GetName(int pad) const;
  /// The display form of a user name: what comes before its first ";".
  static String ConvertUsername(std::string_view name);

  // There are no guests and no restricted accounts here.
  bool IsPadAGuest(int) const { return false; }
  bool IsUserAGuest(const User*) const { return false; }
  bool IsSignedIntoLive(int) const { return true; }
  bool HasOnlinePrivilege(int) const { return true; }
  bool UserHasOnlinePrivilege(const User* user) const { return user != nullptr; }
  bool CanSeeUserCreatedContent(const OnlineID*) const { return true; }

  // The network
  // TODO(online): friends, messages, invitations, name look-ups and the back end's user name.

  bool IsEthernetCableConnected() const { return true; }
  bool IsConnected() const { return mConnected; }
  void SetConnected(bool connected);
  /// Whether the game mode cannot go on without the network.
  bool IsOnlinePlayRequired() const { return mOnlinePlayRequired; }
  void SetOnlinePlayRequired(bool required) { mOnlinePlayRequired = required; }

  // The system's own menu, over the game

  bool IsGuideShowing() const { return mHomeMenuActive; }
  void SetHomeMenuActive(bool active);
  bool IsConfirmCancelSwapped() const { return false; }

  /// Whether the screen may go dark while nobody touches anything.
  bool ScreenSaver() const { return mScreenSaver; }
  void SetScreenSaver(bool allowed) { mScreenSaver = allowed; }

  // The disc

  /// Reads a little of the disc, elsewhere each time, and sets or clears the disc error by that.
  void VerifyDisc();
  bool HasDiscError() const { return mDiscError; }
  void SetDiscError(bool error);

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  explicit PlatformMgr(std::string_view discFile) : mDiscFile(discFile) {}

  bool ReadNextDiscSample();

  uint32_t mSigninMask = 1;
  uint32_t mSigninChangedMask = 0;
  bool mConnected = false;
  bool mOnlinePlayRequired = false;
  bool mHomeMenuActive = false;
  bool mScreenSaver = false;
  bool mDiscError = false;
  String mDiscFile;
  int mDiscOffset = 0;
};

extern PlatformMgr* ThePlatformMgr;
