#pragma once

class BinStream;
class User;

/// What the net layer asks about the game. The game configuration implements it.
class NetGameData {
 public:
  virtual ~NetGameData() = default;

  virtual void Reset() = 0;
  virtual int GetNumPlayersAllowed() const = 0;
  virtual bool IsRanked() const = 0;
  /// Whether the session does without the back end.
  virtual bool IsLocalNetwork() const = 0;
  /// A user number, or -1 for a tie.
  virtual int WinningPlayer() const = 0;
  virtual int LeaderboardID() const = 0;
  virtual int PublicID() const = 0;
  /// Writes the request to join: for `user`, or for all of this console's players when it is null.
  virtual void AuthenticationData(BinStream& out, const User* user) const = 0;
  /// Reads such a request on the host. A refusal sets `reason`.
  virtual bool AuthenticateJoin(BinStream& in, int& reason) const = 0;
};
