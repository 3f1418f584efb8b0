#pragma once

// Which audio channels of a track belong to which lanes, so that a missed snare can fall silent
// while the kick plays on.

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/system/data/DataArray.h"

using ChannelList = std::vector<int>;

/// The numbers in a value, however deeply nested.
ChannelList ChannelsIn(const DataNode& node);

/// Owned by a track of the mixer.
class SlotChannelMapping {
 public:
  virtual ~SlotChannelMapping() = default;

  virtual int GetNumSlots() const = 0;
  /// Slot -1 has all the channels, each once. A slot that the mapping lacks has none.
  virtual std::span<const int> Channels(int slot) const = 0;
  /// Bit n is channel n.
  uint32_t ChannelBitfield(int slot) const;
};

/// Channels that belong to every slot alike: a single one, a stereo pair or more.
class MassChannelMapping : public SlotChannelMapping {
 public:
  explicit MassChannelMapping(ChannelList channels) : mChannels(std::move(channels)) {}

  int GetNumSlots() const override { return 1; }
  std::span<const int> Channels(int) const override { return mChannels; }

 private:
  ChannelList mChannels;
};

/// A list of channels for each slot.
class MultiChannelMapping : public SlotChannelMapping {
 public:
  /// Each node is a slot: a channel, or an array of them.
  explicit MultiChannelMapping(std::span<const DataNode> slots);
  explicit MultiChannelMapping(std::vector<ChannelList> slots);

  int GetNumSlots() const override { return static_cast<int>(mSlots.size()); }
  std::span<const int> Channels(int slot) const override;

 private:
  std::vector<ChannelList> mSlots;
  ChannelList mAll;
};

/// A named layout of slots, whose numbers are positions among the channels of a track.
class Submix {
 public:
  /// From (name (slot slot ...)).
  explicit Submix(const DataArray* config);

  Symbol Name() const { return mName; }
  /// Null when the layout needs more channels than these.
  std::unique_ptr<SlotChannelMapping> MapOnto(const ChannelList& channels) const;

 private:
  Symbol mName;
  MultiChannelMapping mPositions;
};

/// The mixer owns it.
class SubmixCollection {
 public:
  /// From (submixes submix ...), or null.
  explicit SubmixCollection(const DataArray* config);

  /// Null when there is none.
  const Submix* Find(Symbol name) const;

 private:
  std::vector<Submix> mSubmixes;
};

/// From a track's channel set: a number, or an array that may begin with the name of a submix. Only
/// three or more entries that are not `mass` get a slot each. Null when the submix does not fit.
std::unique_ptr<SlotChannelMapping> NewSlotChannelMapping(const SubmixCollection& submixes,
                                                          const DataNode& channels, bool mass);
