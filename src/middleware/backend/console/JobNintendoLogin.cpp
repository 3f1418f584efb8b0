#include "middleware/backend/console/JobNintendoLogin.h"

#include <cerrno>

#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/base/diagnostics/Log.h"
#include "platform/net/OnlineLibrary.h"

namespace Dideze {
namespace {

constexpr int32_t kPollMs = 100;
constexpr const char* kPlaceholderEmail = "player@duvi.invalid";

String ReadPassword(const platform::OnlineLibrary& library) {
  if (const auto number = library.UserNumber()) return std::to_string(*number);
  _QLOG(EventLog::Error,
        "Failed to get the current Wii number through NWC24GetMyUserId, NWC24 err=%d", errno);
  return "";
}

}  // namespace

JobNintendoLogin::JobNintendoLogin(uint32_t callID, BackEndServices& services,
                                   platform::OnlineLibrary& library,
                                   const SandboxConnectionInfo& sandbox, const String& userName,
                                   Credentials** credentials, String* returnMessage,
                                   String serviceName)
    : JobLoginOrCreateAccount(callID, services, sandbox,
                              {userName, ReadPassword(library), kAccountValue, kPlaceholderEmail},
                              credentials, returnMessage, nullptr),
      mLibrary(library),
      mServiceName(std::move(serviceName)) {
  SetStep(&JobNintendoLogin::StepLoginToDWC);
}

JobNintendoLogin::~JobNintendoLogin() { BackEndServices::SetCustomData({}); }

void JobNintendoLogin::StepLoginToDWC() {
  WaitForLibrary(mLibrary.StartLogin(), &JobNintendoLogin::StepWaitingDWCLoginCompletion);
}

void JobNintendoLogin::StepWaitingDWCLoginCompletion() {
  PollLibrary(&JobNintendoLogin::StepRequestTicket);
}

void JobNintendoLogin::StepRequestTicket() {
  WaitForLibrary(mLibrary.StartTokenRequest(mServiceName), &JobNintendoLogin::StepWaitingForTicket);
}

void JobNintendoLogin::StepWaitingForTicket() {
  PollLibrary(&JobNintendoLogin::PrepareBackEndLogin);
}

void JobNintendoLogin::PrepareBackEndLogin() {
  auto token = std::make_unique<NintendoToken>();
  token->token = mLibrary.Token();
  BackEndServices::SetCustomData(CustomDataHolder<NintendoToken>(std::move(token)));
  SetCreateAccountCommand(std::make_unique<GuestCreateAccountCommand>(GetSandbox(), GetAccount()));
  SetStep(&JobNintendoLogin::BackEndLogin);
}

void JobNintendoLogin::WaitForLibrary(bool started, Step poll) {
  if (!started) return CompleteJob(Result::kPlatformFailure);
  SetStep(poll);
  SetToWaiting(kPollMs);
}

void JobNintendoLogin::PollLibrary(Step next) {
  using enum platform::OnlineLibrary::Progress;
  const auto progress = mLibrary.Process();
  if (progress == kDone) return SetStep(next);
  if (progress == kBusy && !LoginTimeoutIsReached()) return SetToWaiting(kPollMs);

  mLibrary.Abort();
  if (progress == kBusy) return CompleteJob(Result::kTimeout);
  CompleteJob(progress == kFailed ? Result::kPlatformFailure : Result::kOperationAborted);
}

}  // namespace Dideze
