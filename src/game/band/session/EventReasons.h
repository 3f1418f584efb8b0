#pragma once

// The numbers that band events carry in their "init". Scripts choose their texts by them.

/// Of the event "disband".
enum DisbandReason : int {
  kDisbandOpponentLeft = 0,
  kDisbandLeaderLeft = 1,
  kDisbandKicked = 2,
  kDisbandBandOwnerLeft = 3,
  kDisbandLobbyClosed = 4,
};

/// Of the event "sign_out": why the game must return to its start.
enum SignOutReason : int { kPlayerGone = 0, kBandGone = 1, kCharacterGone = 2 };

/// Of the event "lost_connection".
enum ConnectionLoss : int { kServiceLost = 0, kBackEndLost = 1, kCableUnplugged = 2 };
