#pragma once

#include "middleware/base/Containers.h"
#include "middleware/objects/classes/DataSet.h"
#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

/// What a voice channel carries. It is settled before the channel is published.
struct ChannelInfo : DataSet {
  static constexpr uint8_t kNoCodec = 255;

  uint8_t m_byCodec = kNoCodec;
  uint8_t m_byNbStreams = 1;
  /// Sends a second.
  uint8_t m_byTransmissionFrequency = 10;
  String m_strDescription{""};
  /// Bytes of raw audio in a packet.
  uint16_t m_uiPacketSize = 0;

  bool DescribesAudio() const { return m_byCodec != kNoCodec || m_uiPacketSize != 0; }

  static constexpr std::tuple kFields{&ChannelInfo::m_byCodec, &ChannelInfo::m_byNbStreams,
                                      &ChannelInfo::m_byTransmissionFrequency,
                                      &ChannelInfo::m_strDescription, &ChannelInfo::m_uiPacketSize};
};

/// One who speaks and listens: the object that stands for them, and the station that added it.
class VoiceChannelMember {
 public:
  VoiceChannelMember() = default;
  VoiceChannelMember(DOHandle station, DOHandle object) : mStation(station), mObject(object) {}

  DOHandle GetMemberStation() const { return mStation; }
  DOHandle GetAssociatedDO() const { return mObject; }

 private:
  DOHandle mStation;
  DOHandle mObject;

 public:
  static constexpr std::tuple kFields{&VoiceChannelMember::mStation, &VoiceChannelMember::mObject};
};

struct ChannelMembers : DataSet {
  /// In ascending order of station, so the members of one station are neighbours.
  qList<VoiceChannelMember> m_dsMemberList;

  static constexpr std::tuple kFields{&ChannelMembers::m_dsMemberList};
};

}  // namespace Dideze
