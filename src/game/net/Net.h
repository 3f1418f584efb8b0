#pragma once

#include <memory>

#include "engine/obj/Object.h"
#include "engine/system/LogFile.h"

class MiddlewareHost;
class NetGameData;
class NetMessageFactory;
class NetMessenger;
class NetSession;
class NetworkEmulator;
class Server;
class SessionSearcher;
class SyncStore;
class User;
class VoiceChat;

/// The root of the network layer: it runs the middleware, and owns the session, all that carries
/// its messages, and the login and the search that lead to other machines. Scripts know it as
/// "net". Even a game on one machine is a session, so every game needs it.
class Net : public Vtn::Object {
 public:
  /// Makes TheNet, TheNetMessageFactory, TheNetMessenger, TheSyncStore and TheNetSession from the
  /// section "net" of the configuration. The user manager must outlive them.
  static void Init();
  static void Terminate();

  ~Net() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Once a frame. On a stepped clock this also runs the middleware, so that every run is the same.
  void Poll();

  /// Null until the game has described itself, which it must before a session is made.
  NetGameData* GetGameData() const { return mGameData; }
  void SetGameData(NetGameData* data);

  /// Null for a number that is no seat.
  static User* GetUser(int player);

  Server* GetServer() const { return mServer.get(); }
  SessionSearcher* GetSearcher() const { return mSearcher.get(); }
  VoiceChat& GetVoiceChat() { return *mVoiceChat; }
  bool IsServerConnected() const;

  /// For diagnostics, while it is active.
  LogFile& NetLog() { return mLog; }
  void ToggleLogging() { mLog.SetActive(!mLog.IsActive()); }

 private:
  Net();

  NetGameData* mGameData = nullptr;
  LogFile mLog{"netlog-%05d.txt"};

  // Each relies on those above it.
  std::unique_ptr<NetMessageFactory> mFactory;
  std::unique_ptr<NetMessenger> mMessenger;
  std::unique_ptr<MiddlewareHost> mMiddleware;
  std::unique_ptr<NetworkEmulator> mEmulator;
  std::unique_ptr<SyncStore> mSyncStore;
  std::unique_ptr<Server> mServer;
  std::unique_ptr<NetSession> mSession;
  std::unique_ptr<SessionSearcher> mSearcher;
  std::unique_ptr<VoiceChat> mVoiceChat;
};

extern Net* TheNet;
