#pragma once

// The lists of a session's players. SessionMgr owns both.

#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/net/messages/NetMessage.h"

class User;

/// A row for each of some users, as they were at the last refresh.
class PlayersProvider : public ListProviderObject {
 public:
  int NumData() const override { return static_cast<int>(mUsers.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  void InitData(RndDir*) override { RefreshUserList(); }

  DataNode Handle(DataArray* msg, bool warn) override;

  void RefreshUserList();
  virtual void Cleanup() { mUsers.clear(); }

 protected:
  virtual bool Lists(int player) const = 0;
  /// Null for a row outside the list.
  User* UserAt(int row) const;

 private:
  std::vector<User*> mUsers;
};

/// The players of other machines. Scripts know it as "remote_players_provider".
class RemotePlayersProvider : public PlayersProvider {
 public:
  RemotePlayersProvider();
  ~RemotePlayersProvider() override;

  RndMat* Mat(int showing, int data, Symbol slot) const override;
  void InitData(RndDir* dir) override;
  DataNode Handle(DataArray* msg, bool warn) override;
  void Cleanup() override;

  void KickPlayer(int row);
  void SetShowMuteStatus(bool show) { mShowMuteStatus = show; }
  /// Goes for all who play on that player's machine.
  void ToggleMuteStatus(int row);
  bool IsMuted(int row) const;

 private:
  bool Lists(int player) const override;

  bool mShowMuteStatus = false;
  ObjPtr<RndMat> mCheckedMat{this};
  ObjPtr<RndMat> mUncheckedMat{this};
};

/// All who are in the session or take part here. Scripts know it as "session_players_provider".
class SessionPlayersProvider : public PlayersProvider {
 public:
  SessionPlayersProvider();

  DataNode Handle(DataArray* msg, bool warn) override;

  /// This platform has no cards to show.
  void ShowGamercard(int, int) {}

 private:
  bool Lists(int player) const override;
};

/// Sends a machine's players out of the session, by the event "disband". Only the host may.
struct KickPlayerMsg : NetMessage {
  NET_MESSAGE(KickPlayerMsg)
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
};
