#include "engine/beatmatch/conductor/SlotChannelMapping.h"

#include <algorithm>

namespace {

std::vector<ChannelList> ChannelsOfEach(std::span<const DataNode> nodes) {
  std::vector<ChannelList> lists;
  for (const DataNode& node : nodes) lists.push_back(ChannelsIn(node));
  return lists;
}

}  // namespace

ChannelList ChannelsIn(const DataNode& node) {
  if (node.Type() == kDataInt) return {node.Int()};
  ChannelList channels;
  if (const DataArray* array = node.LiteralArray()) {
    for (const ChannelList& inner : ChannelsOfEach(array->Nodes())) {
      channels.insert(channels.end(), inner.begin(), inner.end());
    }
  }
  return channels;
}

uint32_t SlotChannelMapping::ChannelBitfield(int slot) const {
  uint32_t bits = 0;
  for (const int channel : Channels(slot)) {
    if (channel >= 0 && channel < 32) bits |= 1u << channel;
  }
  return bits;
}

MultiChannelMapping::MultiChannelMapping(std::span<const DataNode> slots)
    : MultiChannelMapping(ChannelsOfEach(slots)) {}

MultiChannelMapping::MultiChannelMapping(std::vector<ChannelList> slots)
    : mSlots(std::move(slots)) {
  for (const ChannelList& slot : mSlots) {
    for (const int channel : slot) {
      if (std::ranges::find(mAll, channel) == mAll.end()) mAll.push_back(channel);
    }
  }
}

std::span<const int> MultiChannelMapping::Channels(int slot) const {
  if (slot >= GetNumSlots()) return {};
  return slot < 0 ? mAll : mSlots[slot];
}

Submix::Submix(const DataArray* config)
    : mName(config->Sym(0)), mPositions(config->Array(1)->Nodes()) {}

std::unique_ptr<SlotChannelMapping> Submix::MapOnto(const ChannelList& channels) const {
  std::vector<ChannelList> slots(mPositions.GetNumSlots());
  for (int slot = 0; slot < mPositions.GetNumSlots(); ++slot) {
    for (const int position : mPositions.Channels(slot)) {
      if (position < 0 || position >= std::ssize(channels)) return nullptr;
      slots[slot].push_back(channels[position]);
    }
  }
  return std::make_unique<MultiChannelMapping>(std::move(slots));
}

SubmixCollection::SubmixCollection(const DataArray* config) {
  if (!config) return;
  for (const DataNode& submix : config->Nodes(1)) mSubmixes.emplace_back(submix.Array(config));
}

const Submix* SubmixCollection::Find(Symbol name) const {
  const auto submix = std::ranges::find(mSubmixes, name, &Submix::Name);
  return submix == mSubmixes.end() ? nullptr : &*submix;
}

std::unique_ptr<SlotChannelMapping> NewSlotChannelMapping(const SubmixCollection& submixes,
                                                          const DataNode& channels, bool mass) {
  const DataArray* array = channels.LiteralArray();
  if (mass || !array || array->Size() <= 2) {
    return std::make_unique<MassChannelMapping>(ChannelsIn(channels));
  }
  const bool named = array->Type(0) == kDataSymbol;
  if (const Submix* submix = named ? submixes.Find(array->Sym(0)) : nullptr) {
    return submix->MapOnto(ChannelsIn(channels));
  }
  return std::make_unique<MultiChannelMapping>(array->Nodes(named ? 1 : 0));
}
