#pragma once

// The net messages by which the leader's machine changes everybody's screen, and those by which
// all agree that the change is over.

#include "game/menus/sync/NetSync.h"
#include "game/net/messages/NetMessage.h"

/// A change of screen. Each kind is built from the script's request for it, evaluated.
struct StartTransitionMsg : NetMessage {
  StartTransitionMsg() = default;
  explicit StartTransitionMsg(const DataArray* request);

  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  /// Null when the request names none.
  static UIScreen* RequestedScreen(const DataArray* request);
  /// Null for no name, and for one that is no screen's here.
  UIScreen* GetScreen() const;
  /// Makes the change on this machine.
  virtual void Start(UIScreen* screen) const = 0;
  virtual NetSync::WaitType Wait() const { return NetSync::kWaitForLoad; }
  virtual bool NeedsScreen() const { return true; }
  /// Whether it also reaches the players who do not follow the session, and makes them.
  virtual bool IsForced() const { return false; }

  String screenName;
};

/// (goto_screen screen [force] [back])
struct NetGotoScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetGotoScreenMsg, screenName, force, back)
  explicit NetGotoScreenMsg(const DataArray* request);
  void Start(UIScreen* screen) const override;
  bool NeedsScreen() const override { return false; }

  bool force = false;
  bool back = false;
};

struct NetPushScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetPushScreenMsg, screenName)
  using StartTransitionMsg::StartTransitionMsg;
  void Start(UIScreen* screen) const override;
};

/// (pop_screen [screen])
struct NetPopScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetPopScreenMsg, screenName)
  using StartTransitionMsg::StartTransitionMsg;
  void Start(UIScreen* screen) const override;
  NetSync::WaitType Wait() const override;
  bool NeedsScreen() const override { return false; }
};

struct NetResetScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetResetScreenMsg, screenName)
  using StartTransitionMsg::StartTransitionMsg;
  void Start(UIScreen* screen) const override;
};

struct NetForceResetScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetForceResetScreenMsg, screenName)
  using StartTransitionMsg::StartTransitionMsg;
  void Start(UIScreen* screen) const override;
};

/// (sync_screen screen depth)
struct NetSyncScreenMsg : StartTransitionMsg {
  NET_MESSAGE(NetSyncScreenMsg, screenName, pushed)
  explicit NetSyncScreenMsg(const DataArray* request);
  void Start(UIScreen* screen) const override;
  bool IsForced() const override { return true; }

  bool pushed = false;
};

/// Tells the leader's machine that the sender's players are through.
struct LocalTransitionCompleteMsg : NetMessage {
  NET_MESSAGE(LocalTransitionCompleteMsg, ByteCounted(players))
  explicit LocalTransitionCompleteMsg(std::vector<int> players) : players(std::move(players)) {}
  void Dispatch() override;

  std::vector<int> players;
};

/// Lets every machine enter the new screen.
struct AllTransitionCompleteMsg : NetMessage {
  NET_MESSAGE(AllTransitionCompleteMsg)
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
};
