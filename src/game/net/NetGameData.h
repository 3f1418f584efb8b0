#pragma once

#include <cstdint>

class BinStream;
class User;

/// What the network layer asks about the game. The game implements it and hands it to
/// Net::SetGameData, which does not own it.
class NetGameData {
 public:
  virtual ~NetGameData() = default;

  /// The session has been cleared.
  virtual void Reset() = 0;

  virtual int GetNumPlayersAllowed() const = 0;
  virtual bool IsRanked() const = 0;
  /// Whether the session does without the online service, as all play on one machine does.
  virtual bool IsLocalNetwork() const = 0;
  /// -1 when nobody has won.
  virtual int WinningPlayer() const = 0;
  /// Whether the band's leader plays there.
  virtual bool IsLeadingMachine(uint32_t machine) const = 0;
  virtual int LeaderboardID() const = 0;
  virtual int PublicID() const = 0;

  /// Writes what the host needs in order to admit `user`, or all the players here for null.
  virtual void AuthenticationData(BinStream& out, const User* user) const = 0;
  /// On the host: reads that and decides. A refusal may set `reason`.
  virtual bool AuthenticateJoin(BinStream& in, int& reason) const = 0;
};
