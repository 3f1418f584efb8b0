#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/obj/MsgSource.h"
#include "engine/os/input/JoypadData.h"
#include "engine/os/user/OnlineService.h"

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
  ~PlatformMgr() override;
  void Poll();

  // Accounts. Whoever plays at this machine starts out signed in. A null user, or one without a
  // pad, has no account.

  bool IsSignedIn(int pad) const;
  bool IsUserSignedIn(const User* user) const;
  /// Bit n for pad n.
  void SetSigninMask(uint32_t pads);
  /// Whether the last change of sign-ins touched the user's pad.
  bool HasUserSigninChanged(const User* user) const;
  /// While the machine is logged in, one pad has the login's name, and the others' have a number.
  String GetName(int pad) const;
  void SetLoginPad(int pad) { mLoginPad = pad; }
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

  bool IsEthernetCableConnected() const { return true; }
  bool IsConnected() const { return mConnected; }
  void SetConnected(bool connected);
  /// Whether an online service has been named. Without one, the connection does not open.
  bool IsOnlineAvailable() const { return mOnline && mOnline->IsAvailable(); }
  /// While the connection is open, the game logs in to the service. True when it is open now.
  bool OpenNintendoConnection();
  void CloseNintendoConnection() { SetConnected(false); }
  /// Whether the game mode cannot go on without the network.
  void SetOnlinePlayRequired(bool required) { mOnlinePlayRequired = required; }

  /// Starts to look up a host, in place of any other.
  void DoDNSLookup(std::string_view host);
  /// False while that takes. The address is dotted, and empty for a host that is unknown.
  bool FinishDNSLookup(String& address);

  // The online service. Each call does nothing, or is false, while the machine is logged out.

  using FriendType = OnlineService::FriendType;

  /// The service is lent; null takes it back.
  void SetOnlineService(OnlineService* service) { mOnline = service; }
  /// The name of the login. Show only what ConvertUsername leaves of it.
  String GetUsernameFull() const { return mOnline ? mOnline->LoginName() : ""; }
  /// That, or else the pad's own name.
  String GetNameForLocalLB(int pad) const;
  /// What another player needs in order to add this machine's as a friend.
  String GetFriendKey() const { return mOnline ? mOnline->FriendKey() : ""; }

  /// In a later frame, these append to the vector and send the requester, who owns it,
  /// "platform_mgr_op_complete". A second call for the same vector replaces the first.
  bool EnumerateFriends(int pad, std::vector<Friend>& friends, Vtn::Object* requester,
                        FriendType type = OnlineService::kAllFriends);
  bool EnumerateMessages(int pad, std::vector<OnlineMessage>& messages, Vtn::Object* requester);

  /// False too for a text that is no friend key. Otherwise the requester is sent a
  /// "platform_mgr_op_complete", of a failure if the key is nobody's or the player's own.
  template <OnlineService::Friendship kChange>
  bool ChangeFriendship(std::string_view friendKey, std::optional<Vtn::Object*> requester = {}) {
    return mOnline && mOnline->ChangeFriendship(kChange, friendKey, requester.value_or(nullptr));
  }

  void DeleteMessage(uint32_t id);
  /// Sends an invitation to the gathering whose id is in the attachment. The texts are UTF-8.
  void SendMsg(const Friend& to, std::string_view subject, std::string_view body,
               BinStream& attachment);
  /// Whether one has come since the last call.
  bool InviteReceived() { return mOnline && mOnline->TakeNewMessage(); }
  /// Announces "invite_accepted" for what follows the ";" of an invitation's body.
  void AcceptInvite(std::string_view gatheringID);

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
  class NameLookup;

  explicit PlatformMgr(std::string_view discFile);

  bool ReadNextDiscSample();

  uint32_t mSigninMask = (1u << kNumJoypads) - 1;
  uint32_t mSigninChangedMask = 0;
  int mLoginPad = 0;
  bool mConnected = false;
  bool mOnlinePlayRequired = false;
  OnlineService* mOnline = nullptr;
  String mLookedUp;
  std::unique_ptr<NameLookup> mLookup;  ///< Null when that needs no name server.
  bool mHomeMenuActive = false;
  bool mScreenSaver = false;
  bool mDiscError = false;
  String mDiscFile;
  int mDiscOffset = 0;
};

extern PlatformMgr* ThePlatformMgr;
