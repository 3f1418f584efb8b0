#pragma once

#include <deque>
#include <map>

#include "middleware/objects/RootDO.h"
#include "middleware/voice/VoiceDataSets.h"
#include "middleware/voice/VoiceStream.h"

namespace Dideze {

/// The replicated object over which a session's members talk. Its master keeps the list of members
/// and hands out the streams. A speaker's station opens its stream on every copy, and sends its
/// packets straight to the other members' stations. The host creates it as a well-known object,
/// and the store owns it. Its operations take the system lock.
class VoiceChannel : public ReplicatedClass<VoiceChannel> {
 public:
  static constexpr uint8_t kMaxStreams = 64;
  static constexpr uint8_t kNoStream = 255;

  static void Declare(DOClass& channel);

  // The description, which is fixed once the channel is published.

  /// Refuses an id that is not registered, and a second codec.
  bool SetCodecID(uint8_t id);
  /// From 1 to 254 sends a second.
  bool SetTransmissionFrequency(uint32_t frequency);
  /// How many can speak at once: from 1 to kMaxStreams.
  bool SetStreamCount(uint32_t count);
  /// Refused until the channel has a codec or a packet size. It waits for an id without limit.
  bool Publish(uint32_t timeoutMs = kInfiniteTimeout) override;
  const ChannelInfo& GetInfo() const { return m_dsChannelInfo; }
  /// Null also when this station lacks the codec that the description names.
  const VoiceCodec* GetCodec() const;

  // Members.

  /// Remote, on the master. The member belongs to the station that calls.
  bool HandleJoin(DOHandle member);
  void HandleLeave(DOHandle member);
  /// False when the member is listed already.
  bool AddMember(DOHandle member, DOHandle station);
  /// Only the station that added a member removes it.
  bool RemoveMember(DOHandle member, DOHandle station);
  bool IsAMember(DOHandle member) const;
  /// Frees the streams of those who are no longer listed. The master first takes those off the list
  /// whose station is lost. To be called now and then on every copy.
  void DropLostMembers();
  /// Invalid when the member is not listed.
  DOHandle GetMemberStation(DOHandle member) const;
  /// For the holder of the system lock.
  const qList<VoiceChannelMember>& GetMembers() const { return m_dsChannelMembers.m_dsMemberList; }

  // Streams. A remote call is ignored when its stream does not exist, or when the stream's owner or
  // the one it names is not the caller's member. The master may act for any member.

  /// Remote, on the master. While all are in use it gives kNoStream. A remote call then waits,
  /// unless its station has several that do.
  uint8_t GetAvailableStream(DOHandle member);
  void ReleaseStream(uint8_t id);
  /// Tells a new master of a stream that is in use.
  void ReclaimStream(DOHandle owner, uint8_t id);

  /// Remote, on every copy.
  void OpenLocalStream(uint8_t id, DOHandle owner);
  void CloseLocalStream(uint8_t id);
  void HandleVoicePacket(uint8_t id, const Buffer& packets);

  /// Sends the stream's outgoing buffer to each other station that has a member, and empties it.
  void FlushStreamBuffers(uint8_t id);
  /// Null when there is no such stream. For the holder of the system lock.
  VoiceStream* GetStream(uint8_t id) { return id < mStreams.size() ? &mStreams[id] : nullptr; }

 private:
  bool ApproveFaultRecovery() override { return true; }
  bool ApproveEmigration(uint32_t /*reason*/) override { return true; }
  void OperationEnd(DOOperation* operation) override;

  void AllocateStreams();
  void ReclaimStreams();
  qList<VoiceChannelMember>::const_iterator FindMember(DOHandle member) const;
  void UpdateMembers();

  /// Null while all are in use.
  VoiceStream* FindLongestFreeStream();

  /// The remote call that this channel is serving, or null when the host calls it directly.
  CallMethodOperation* GetOwnCall() const;
  DOHandle GetCallingStation() const;
  bool CallerMayActFor(DOHandle member) const;
  /// Keeps count of the station's calls that wait.
  bool MayWait(const CallMethodOperation& call);
  /// Null unless the stream exists and the caller may act for its owner.
  VoiceStream* GetCallersStream(uint8_t id);

  bool CallHandleVoicePacket(DOHandle station, uint8_t id, const Buffer& packets) const;
  bool CallReclaimStream(DOHandle owner, uint8_t id) const;

  ChannelInfo m_dsChannelInfo;
  ChannelMembers m_dsChannelMembers;
  /// By id.
  std::deque<VoiceStream> mStreams;
  std::map<DOHandle, int> mWaitingCalls;  ///< By station.
};

struct VoiceChatExtDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
