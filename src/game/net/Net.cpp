#include "game/net/Net.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/User.h"
#include "engine/os/user/UserMgr.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/peer/MiddlewareHost.h"
#include "game/net/peer/NetworkEmulator.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncStore.h"
#include "game/net/voice/VoiceChat.h"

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
}

void Net::Terminate() {
  SetUserReadyCallbackFunction(nullptr);
  MiddlewareHost::LimitFarewells();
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
      mServer(std::make_unique<Server>()),
      mSession(NetSession::New()),
      mSearcher(SessionSearcher::New()),
      mVoiceChat(std::make_unique<VoiceChat>()) {
  SetName("net", ObjectDir::sMainDir);
  mLog.SetActive(true);
}

Net::~Net() = default;

DataNode Net::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Net> kMessages{{"toggle_logging", &Net::ToggleLogging}};
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled()) result = mSearcher->Handle(msg, false);
  if (result.IsUnhandled()) result = mSession->Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

void Net::Poll() {
  mMiddleware->Poll();
  mMessenger->Poll();
  mSyncStore->Poll();
  mSession->Poll();
  mVoiceChat->Poll();
  mSearcher->Poll();
  mServer->Poll();
}

User* Net::GetUser(int player) { return TheUserMgr->GetUser(player); }

void Net::SetGameData(NetGameData* data) {
  mGameData = data;
  if (data) mSearcher->AllocateNetSearchResults();
}

bool Net::IsServerConnected() const { return mServer->IsConnected(); }
