#include "middleware/voice/VoiceChannel.h"

#include <algorithm>

#include "middleware/core/Scheduler.h"
#include "middleware/objects/StationBase.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

constexpr uint32_t kMaxTransmissionFrequency = 254;
constexpr int32_t kStreamRetryDelayMs = 50;
/// One for each player that a station can have.
constexpr int kMaxWaitingCalls = 4;
/// Voice that is held back or sent again would come too late to be played.
constexpr uint32_t kVoiceFlags =
    RMCContext::OneWay | RMCContext::Unreliable | RMCContext::Unbundled | RMCContext::SendOption2;

constinit DDLDeclarations g_ddlVoiceChatExt{
    DDLDeclarations::kSystemSet,
    [] { VoiceChannel::InitDOClass(DDLDeclarations::ReserveClassIDs(6) + 5); }};

}  // namespace

void VoiceChannel::Declare(DOClass& channel) {
  channel.Describe("VoiceChannel", DOClass::kCore | DOClass::kGlobal);
  channel.DeclareDataSet<&VoiceChannel::m_dsChannelInfo>("ChannelInfo")
      .AddFilter(std::make_unique<ConstFilter>());
  channel.DeclareDataSet<&VoiceChannel::m_dsChannelMembers>("ChannelMembers");
  channel.DeclareMethod<&VoiceChannel::CloseLocalStream>("CloseLocalStream");
  channel.DeclareMethod<&VoiceChannel::GetAvailableStream>("GetAvailableStream");
  channel.DeclareMethod<&VoiceChannel::HandleJoin>("HandleJoin");
  channel.DeclareMethod<&VoiceChannel::HandleLeave>("HandleLeave");
  channel.DeclareMethod<&VoiceChannel::HandleVoicePacket>("HandleVoicePacket");
  channel.DeclareMethod<&VoiceChannel::OpenLocalStream>("OpenLocalStream");
  channel.DeclareMethod<&VoiceChannel::ReclaimStream>("ReclaimStream");
  channel.DeclareMethod<&VoiceChannel::ReleaseStream>("ReleaseStream");
}

bool VoiceChannel::SetCodecID(uint8_t id) {
  ScopedCS lock(Scheduler::SystemLock());
  ChannelInfo& info = m_dsChannelInfo;
  const VoiceCodec* codec = CodecManager::s_oInstance.GetCodec(id);
  if (!codec || info.DescribesAudio() || HasEnteredStore()) return false;
  info.m_byCodec = id;
  info.m_uiPacketSize = static_cast<uint16_t>(codec->GetFormat().GetRawPacketBytes());
  return true;
}

bool VoiceChannel::SetTransmissionFrequency(uint32_t frequency) {
  ScopedCS lock(Scheduler::SystemLock());
  if (frequency == 0 || frequency > kMaxTransmissionFrequency || HasEnteredStore()) return false;
  m_dsChannelInfo.m_byTransmissionFrequency = static_cast<uint8_t>(frequency);
  return true;
}

bool VoiceChannel::SetStreamCount(uint32_t count) {
  ScopedCS lock(Scheduler::SystemLock());
  if (count == 0 || count > kMaxStreams || HasEnteredStore()) return false;
  m_dsChannelInfo.m_byNbStreams = static_cast<uint8_t>(count);
  return true;
}

bool VoiceChannel::Publish(uint32_t /*timeoutMs*/) {
  return m_dsChannelInfo.DescribesAudio() && DuplicatedObject::Publish(kInfiniteTimeout);
}

const VoiceCodec* VoiceChannel::GetCodec() const {
  const uint8_t id = m_dsChannelInfo.m_byCodec;
  return id == ChannelInfo::kNoCodec ? nullptr : CodecManager::s_oInstance.GetCodec(id);
}

bool VoiceChannel::HandleJoin(DOHandle member) {
  ScopedCS lock(Scheduler::SystemLock());
  return AddMember(member, GetCallingStation());
}

void VoiceChannel::HandleLeave(DOHandle member) {
  ScopedCS lock(Scheduler::SystemLock());
  RemoveMember(member, GetCallingStation());
}

bool VoiceChannel::AddMember(DOHandle member, DOHandle station) {
  ScopedCS lock(Scheduler::SystemLock());
  if (IsAMember(member)) return false;
  const auto next = std::ranges::find_if(GetMembers(), [&](const VoiceChannelMember& listed) {
    return listed.GetMemberStation() >= station;
  });
  m_dsChannelMembers.m_dsMemberList.emplace(next, station, member);
  UpdateMembers();
  return true;
}

bool VoiceChannel::RemoveMember(DOHandle member, DOHandle station) {
  ScopedCS lock(Scheduler::SystemLock());
  const auto found = FindMember(member);
  if (found == GetMembers().end() || found->GetMemberStation() != station) return false;
  m_dsChannelMembers.m_dsMemberList.erase(found);
  UpdateMembers();
  return true;
}

bool VoiceChannel::IsAMember(DOHandle member) const {
  ScopedCS lock(Scheduler::SystemLock());
  return FindMember(member) != GetMembers().end();
}

DOHandle VoiceChannel::GetMemberStation(DOHandle member) const {
  ScopedCS lock(Scheduler::SystemLock());
  const auto found = FindMember(member);
  return found != GetMembers().end() ? found->GetMemberStation() : DOHandle();
}

qList<VoiceChannelMember>::const_iterator VoiceChannel::FindMember(DOHandle member) const {
  return std::ranges::find(GetMembers(), member, &VoiceChannelMember::GetAssociatedDO);
}

void VoiceChannel::UpdateMembers() {
  if (IsADuplicationMaster()) Update(m_dsChannelMembers);
}

void VoiceChannel::DropLostMembers() {
  ScopedCS lock(Scheduler::SystemLock());
  if (IsADuplicationMaster()) {
    const auto isLost = [](const VoiceChannelMember& member) {
      return !DORef(member.GetMemberStation());
    };
    if (std::erase_if(m_dsChannelMembers.m_dsMemberList, isLost) > 0) UpdateMembers();
  }
  for (VoiceStream& stream : mStreams) {
    if (stream.IsOpen() && !IsAMember(stream.GetOwner())) CloseLocalStream(stream.GetID());
    if (!stream.IsAvailable() && !IsAMember(stream.GetHolder())) stream.TakeBack();
  }
}

// Some may yet have to hear that the last speaker has closed a stream, and would miss the next one
// on it. So it rests for as long as there is another.
VoiceStream* VoiceChannel::FindLongestFreeStream() {
  VoiceStream* found = nullptr;
  for (VoiceStream& stream : mStreams) {
    if (!stream.IsAvailable()) continue;
    if (!found || stream.GetReleaseTime() < found->GetReleaseTime()) found = &stream;
  }
  return found;
}

uint8_t VoiceChannel::GetAvailableStream(DOHandle member) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!HasMainReference()) return kNoStream;
  CallMethodOperation* call = GetOwnCall();
  if (VoiceStream* stream = FindLongestFreeStream()) {
    if (call && call->GetAttemptCount() > 1) --mWaitingCalls[GetCaller()];
    stream->GrantTo(member);
    return stream->GetID();
  }
  if (call && MayWait(*call)) call->PostponeOperation(kStreamRetryDelayMs);
  return kNoStream;
}

bool VoiceChannel::MayWait(const CallMethodOperation& call) {
  if (call.GetAttemptCount() > 1) return true;
  std::erase_if(mWaitingCalls, [](const auto& entry) { return !DORef(entry.first); });
  int& waiting = mWaitingCalls[GetCaller()];
  if (waiting == kMaxWaitingCalls) return false;
  ++waiting;
  return true;
}

void VoiceChannel::ReleaseStream(uint8_t id) {
  ScopedCS lock(Scheduler::SystemLock());
  if (VoiceStream* stream = GetCallersStream(id)) stream->TakeBack();
}

void VoiceChannel::ReclaimStream(DOHandle owner, uint8_t id) {
  ScopedCS lock(Scheduler::SystemLock());
  VoiceStream* stream = GetCallersStream(id);
  if (!stream || !CallerMayActFor(owner)) return;
  stream->GrantTo(owner);
  stream->Open(owner);
}

void VoiceChannel::OpenLocalStream(uint8_t id, DOHandle owner) {
  ScopedCS lock(Scheduler::SystemLock());
  VoiceStream* stream = GetCallersStream(id);
  if (!stream || !CallerMayActFor(owner)) return;
  stream->Open(owner);
  if (StreamingProtocol* protocol = stream->GetProtocol()) {
    protocol->Open(static_cast<uint8_t>(GetMemberStation(owner).GetValue()));
  }
}

void VoiceChannel::CloseLocalStream(uint8_t id) {
  ScopedCS lock(Scheduler::SystemLock());
  VoiceStream* stream = GetCallersStream(id);
  if (!stream) return;
  if (StreamingProtocol* protocol = stream->GetProtocol()) protocol->Close();
  FlushStreamBuffers(id);
  stream->Close();
}

// Nothing plays the raw voice of a channel without a codec.
void VoiceChannel::HandleVoicePacket(uint8_t id, const Buffer& packets) {
  ScopedCS lock(Scheduler::SystemLock());
  const VoiceStream* stream = GetCallersStream(id);
  StreamingProtocol* protocol = stream ? stream->GetProtocol() : nullptr;
  if (!protocol) return;
  const uint32_t size = protocol->GetPacketSize();
  for (auto rest = packets.GetContent(); rest.size() >= size; rest = rest.subspan(size)) {
    protocol->ReceivePacket(rest.first(size));
  }
}

void VoiceChannel::FlushStreamBuffers(uint8_t id) {
  ScopedCS lock(Scheduler::SystemLock());
  VoiceStream* stream = GetStream(id);
  if (!stream || stream->GetOutgoingBuffer().GetContentSize() == 0) return;
  DOHandle served;
  for (const VoiceChannelMember& member : GetMembers()) {
    const DOHandle station = member.GetMemberStation();
    if (station == StationBase::GetLocalStation() || station == served) continue;
    if (CallHandleVoicePacket(station, id, stream->GetOutgoingBuffer())) served = station;
  }
  stream->GetOutgoingBuffer().Clear();
}

void VoiceChannel::OperationEnd(DOOperation* operation) {
  switch (operation->GetType()) {
    case OperationType::AddToStore:
      return AllocateStreams();
    case OperationType::ChangeMasterStation:
      return ReclaimStreams();
  }
}

void VoiceChannel::AllocateStreams() {
  const uint8_t count = std::min(m_dsChannelInfo.m_byNbStreams, kMaxStreams);
  for (auto id = static_cast<uint8_t>(mStreams.size()); id < count; ++id) {
    mStreams.emplace_back(id, m_dsChannelInfo.m_byTransmissionFrequency, GetCodec());
  }
}

// A new master learns which streams are in use from the stations that speak on them. A former one
// forgets what it handed out, which would be stale if the channel came back to it.
void VoiceChannel::ReclaimStreams() {
  for (VoiceStream& stream : mStreams) {
    if (IsADuplica()) stream.TakeBack();
    const DOHandle owner = stream.GetOwner();
    if (!owner.IsValid() || GetMemberStation(owner) != StationBase::GetLocalStation()) continue;
    if (IsADuplica()) {
      CallReclaimStream(owner, stream.GetID());
    } else {
      ReclaimStream(owner, stream.GetID());
    }
  }
}

CallMethodOperation* VoiceChannel::GetOwnCall() const {
  CallMethodOperation* call = GetCurrentCall();
  return call && call->GetTargetObject() == this ? call : nullptr;
}

DOHandle VoiceChannel::GetCallingStation() const {
  return GetOwnCall() ? GetCaller() : StationBase::GetLocalStation();
}

bool VoiceChannel::CallerMayActFor(DOHandle member) const {
  if (!GetOwnCall() || !member.IsValid()) return true;
  return GetCaller() == GetMemberStation(member) || GetCaller() == GetMasterStation();
}

VoiceStream* VoiceChannel::GetCallersStream(uint8_t id) {
  VoiceStream* stream = GetStream(id);
  return stream && CallerMayActFor(stream->GetOwner()) ? stream : nullptr;
}

bool VoiceChannel::CallHandleVoicePacket(DOHandle station, uint8_t id,
                                         const Buffer& packets) const {
  RMCContext context(station);
  context.SetFlag(kVoiceFlags);
  return Call<&VoiceChannel::HandleVoicePacket>(&context, id, packets);
}

bool VoiceChannel::CallReclaimStream(DOHandle owner, uint8_t id) const {
  RMCContext context;
  context.SetFlag(RMCContext::ToMaster | RMCContext::OneWay);
  return Call<&VoiceChannel::ReclaimStream>(&context, owner, id);
}

void VoiceChatExtDDLDeclarations::Register() { g_ddlVoiceChatExt.RegisterIfRequired(); }

}  // namespace Dideze
