#pragma once

#include "middleware/backend/client/SandboxConnectionInfo.h"
#include "middleware/backend/login/BackEndServices.h"
#include "platform/net/OnlineLibrary.h"

namespace Dideze {

/// The way to the back end for a machine with an online account of its own. It logs in to that
/// first, and then to the back end with the machine's user number as the password, creating the
/// account if there is none. Owned by the host, which terminates it before destroying it.
class NintendoClient : public BackEndServices {
 public:
  /// The library is lent.
  explicit NintendoClient(platform::OnlineLibrary& library = platform::OnlineLibrary::Machine());
  ~NintendoClient() override;

  void SetConnectionInfo(const SandboxConnectionInfo& sandbox);
  /// The pointers may be null.
  bool Login(CallContext* context, const String& userName, Credentials** credentials,
             String* returnMessage);

  /// Each hides the base's, which knows only of the part that concerns the back end.
  bool LoginJobIsInProgress() const { return IsInProgress(mLoginJob.Get()); }
  bool TerminateJobIsInProgress() const { return IsInProgress(mTerminateJob.Get()); }

  /// A friend key is a principal id as players pass it round: twelve digits at most, scrambled by
  /// the sandbox's access key, and with a checksum against slips of the hand.
  static uint64_t PrincipalIDToFriendKey(uint32_t principalID);
  /// 0 for a key that is not valid.
  static uint32_t FriendKeyToPrincipalID(uint64_t key);
  static bool FriendKeyIsValid(uint64_t key);

 private:
  void OnTerminate(CallContext* context);

  platform::OnlineLibrary& mLibrary;
  Ref<Job> mLoginJob;
  Ref<Job> mTerminateJob;
  SandboxConnectionInfo mSandbox;
};

}  // namespace Dideze
