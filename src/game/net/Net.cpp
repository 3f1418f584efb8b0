#include "game/net/Net.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "game/net/BackEnd.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/peer/MiddlewareHost.h"
#include "game/net/peer/NetworkEmulator.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncStore.h"

Net* TheNet = nullptr;

namespace {

/// The parts of a user's data that go with a change of readiness.
constexpr uint32_t kReadyChangeMask = 0xf;

void NotifySessionUserReady(int user, bool) {
  TheNetSession->UpdateUserData(user, kReadyChangeMask);
}

}  // namespace

void Net::Init() {
  TheNet = new Net;
  SetUserReadyCallbackFunction(NotifySessionUserReady);
  // TODO(online): the login server and the searcher (SetBackEnd), and the voice codec and channel.
}

void Net::Terminate() {
  SetUserReadyCallbackFunction(nullptr);
  // The session reports its cancelled work while the rest is still whole.
  TheNet->mSearcher.reset();
  TheNet->mSession.reset();
  delete std::exchange(TheNet, nullptr);
}

Net::Net()
    : mFactory(std::make_unique<NetMessageFactory>()),
      mMessenger(std::make_unique<NetMessenger>()),
      mMiddleware(std::make_unique<MiddlewareHost>()),
      mEmulator(std::make_unique<NetworkEmulator>()),
      mSyncStore(std::make_unique<SyncStore>()),
      mSession(NetSession::New()) {
  SetName("net", ObjectDir::sMainDir);
  mLog.SetActive(true);
}

Net::~Net() = default;

DataNode Net::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Net> kMessages{{"toggle_logging", &Net::ToggleLogging}};
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled() && mSearcher) result = mSearcher->Handle(msg, false);
  if (result.IsUnhandled()) result = mSession->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

void Net::Poll() {
  mMiddleware->Poll();
  mMessenger->Poll();
  mSyncStore->Poll();
  mSession->Poll();
  if (mSearcher) mSearcher->Poll();
  if (mServer) mServer->Poll();
}

User* Net::GetUser(int player) { return TheUserMgr->GetUser(player); }

void Net::SetBackEnd(std::unique_ptr<Server> server, std::unique_ptr<SessionSearcher> searcher) {
  mSearcher = std::move(searcher);
  mServer = std::move(server);
}

bool Net::IsServerConnected() const { return mServer && mServer->IsConnected(); }

void Net::LogoutServer() {
  if (mServer) mServer->Logout();
}
