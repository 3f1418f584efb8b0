#pragma once

/// How a net message is delivered. Scripts use these numbers, and any but 0 is reliable.
enum PacketType : int {
  kPacketUnreliable = 0,  ///< May be lost, and is dropped if a later one has overtaken it.
  kPacketReliable = 1,
};
