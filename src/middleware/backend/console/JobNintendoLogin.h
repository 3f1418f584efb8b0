#pragma once

#include "middleware/backend/login/JobLoginOrCreateAccount.h"

namespace platform {
class OnlineLibrary;
}

namespace Dideze {

/// The word of the machine's online library, which goes to the back end with the station's URLs.
struct NintendoToken : DataKind<NintendoToken> {
  static constexpr const char* kTypeName = "NintendoToken";

  String token;
  static constexpr std::tuple kFields{&NintendoToken::token};
};

/// Logs the machine in to its own online library and fetches a token there, before the login to the
/// back end. Held by the NintendoClient and the scheduler.
class JobNintendoLogin : public JobLoginOrCreateAccount {
 public:
  /// What the account service is told about each account that a game makes.
  static constexpr uint32_t kAccountValue = 32;

  JobNintendoLogin(uint32_t callID, BackEndServices& services, platform::OnlineLibrary& library,
                   const SandboxConnectionInfo& sandbox, const String& userName,
                   Credentials** credentials, String* returnMessage, String serviceName = {});
  ~JobNintendoLogin() override;

 private:
  void StepLoginToDWC();
  void StepWaitingDWCLoginCompletion();
  void StepRequestTicket();
  void StepWaitingForTicket();
  void PrepareBackEndLogin();

  void WaitForLibrary(bool started, Step poll);
  void PollLibrary(Step next);

  platform::OnlineLibrary& mLibrary;
  String mServiceName;
};

}  // namespace Dideze
