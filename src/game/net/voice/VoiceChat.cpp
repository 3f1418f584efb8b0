#include "game/net/voice/VoiceChat.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "game/net/peer/Declarations.h"
#include "game/net/session/NetSession.h"
#include "middleware/core/Scheduler.h"
#include "middleware/session/Station.h"
#include "middleware/voice/VoiceChannel.h"
#include "platform/machine/Clock.h"

using Dideze::AudioStreamFormat;
using Dideze::DOHandle;
using Dideze::RMCContext;
using Dideze::Station;
using Dideze::VoiceChannel;
using Dideze::VoiceStream;
using platform::Clock;

namespace {

/// How long a stream stays open after the last word, so that the others hear that too.
constexpr double kTailMs = 500;

/// The machine's member of the channel is its station.
DOHandle Self() { return Station::GetLocalStation(); }

/// Speech is as loud as the game's own effects.
float Volume() {
  if (!TheSynth) return 0;
  const Fader* effects = TheSynth->Find<Fader>("sfx_level.fade");
  return DbToRatio(TheSynth->MasterFader()->GetVal() + (effects ? effects->GetVal() : 0));
}

int64_t CountListeners(const VoiceChannel& channel) {
  return std::ranges::count_if(channel.GetMembers(), [](const auto& member) {
    const Station* station = Station::Find(member.GetMemberStation());
    return station && station->IsConnected();
  });
}

template <auto kMethod, class... Arguments>
void Tell(const VoiceChannel& channel, uint32_t route, const Arguments&... arguments) {
  RMCContext context;
  context.SetFlag(route | RMCContext::OneWay);
  channel.Call<kMethod>(&context, arguments...);
}

}  // namespace

/// The answer lives as long as the call.
struct VoiceChat::StreamRequest : RMCContext {
  uint8_t granted = VoiceChannel::kNoStream;
};

VoiceChat::VoiceChat() = default;
VoiceChat::~VoiceChat() = default;

void VoiceChat::SetMuted(uint32_t machine, bool muted) {
  if (muted) {
    mMuted.insert(machine);
  } else {
    mMuted.erase(machine);
  }
}

void VoiceChat::Poll() {
  if (TheNetSession->IsLocal()) return GoIdle();
  mMic.Poll();
  const Dideze::ScopedCS lock(Dideze::Scheduler::SystemLock());
  const Dideze::RefTemplate<VoiceChannel> channel(Dideze::gVoiceChannel);
  if (!channel || !channel->GetCodec()) return GoIdle();
  channel->DropLostMembers();
  if (channel->IsAMember(Self())) {
    PollStream(*channel);
  } else {
    Join(*channel);
  }
  Listen(*channel);
}

void VoiceChat::GoIdle() {
  mMic.Close();
  mMuted.clear();
  mPlaybacks.clear();
  mRequest.Reset();
  mAskedHost = 0;
  const std::optional<uint8_t> stream = std::exchange(mStream, std::nullopt);
  if (!stream || TheNetSession->Disabled()) return;
  // The last of the others has left in the middle of a word.
  const Dideze::ScopedCS lock(Dideze::Scheduler::SystemLock());
  const Dideze::RefTemplate<VoiceChannel> channel(Dideze::gVoiceChannel);
  if (!channel) return;
  channel->CloseLocalStream(*stream);
  channel->ReleaseStream(*stream);
}

void VoiceChat::Join(const VoiceChannel& channel) {
  mStream.reset();
  const uint32_t host = Station::ConvertDOHandleToID(channel.GetMasterStation());
  if (std::exchange(mAskedHost, host) == host) return;
  Tell<&VoiceChannel::HandleJoin>(channel, RMCContext::ToMaster, static_cast<bool*>(nullptr),
                                  Self());
}

// Talking

void VoiceChat::PollStream(VoiceChannel& channel) {
  if (mMic.IsOpen()) mLastTalkMs = Clock::Millis();
  if (mStream && !channel.GetStream(*mStream)->IsOpen()) mStream.reset();
  // Those who have just joined do not know of the stream, so it starts again for all.
  const int64_t listeners = CountListeners(channel);
  if (std::exchange(mNumListeners, listeners) < listeners && mStream) OpenStream(channel, *mStream);
  if (!mStream && (mMic.IsOpen() || mRequest)) {
    if (const std::optional<uint8_t> granted = RequestStream(channel)) {
      OpenStream(channel, *granted);
    }
  }
  if (!mStream) return;
  Speak(channel);
  if (Clock::Millis() - mLastTalkMs > kTailMs) CloseStream(channel);
}

std::optional<uint8_t> VoiceChat::RequestStream(VoiceChannel& channel) {
  uint8_t granted = VoiceChannel::kNoStream;
  if (channel.IsADuplicationMaster()) {
    mRequest.Reset();
    granted = channel.GetAvailableStream(Self());
  } else if (!mRequest) {
    mRequest = Dideze::MakeRef<StreamRequest>();
    mRequest->SetFlag(RMCContext::ToMaster);
    channel.Call<&VoiceChannel::GetAvailableStream>(mRequest.Get(), &mRequest->granted, Self());
  } else if (!mRequest->CallIsInProgress()) {
    granted = std::exchange(mRequest, {})->granted;
  }
  if (!channel.GetStream(granted)) return std::nullopt;
  return granted;
}

void VoiceChat::OpenStream(VoiceChannel& channel, uint8_t id) {
  mStream = id;
  mPlaybacks.erase(id);
  channel.OpenLocalStream(id, Self());
  Tell<&VoiceChannel::OpenLocalStream>(channel, RMCContext::ToAllStations, id, Self());
  mPacer.Start(channel.GetCodec()->GetFormat().samplingRate);
}

void VoiceChat::CloseStream(VoiceChannel& channel) {
  const uint8_t id = *std::exchange(mStream, std::nullopt);
  Tell<&VoiceChannel::CloseLocalStream>(channel, RMCContext::ToAllStations, id);
  channel.CloseLocalStream(id);
  if (channel.IsADuplicationMaster()) {
    channel.ReleaseStream(id);
  } else {
    Tell<&VoiceChannel::ReleaseStream>(channel, RMCContext::ToMaster, id);
  }
}

void VoiceChat::Speak(VoiceChannel& channel) {
  VoiceStream& stream = *channel.GetStream(*mStream);
  mPacer.Add(mMic.GetBuf(), mMic.GetSampleRate());
  std::vector<int16_t> packet(channel.GetCodec()->GetFormat().samplesPerPacket);
  while (mPacer.Take(packet)) {
    stream.GetProtocol()->PreparePacket(packet, stream.GetOutgoingBuffer());
  }
  if (stream.TakeTurnToSend()) channel.FlushStreamBuffers(*mStream);
}

// Listening

void VoiceChat::Listen(VoiceChannel& channel) {
  const AudioStreamFormat& format = channel.GetCodec()->GetFormat();
  for (uint8_t id = 0; VoiceStream* stream = channel.GetStream(id); ++id) {
    if (id == mStream) continue;
    const uint32_t speaker = Station::ConvertDOHandleToID(stream->GetOwner());
    const bool isHeard = stream->IsOpen() && !IsMuted(speaker);
    mPlaybacks[id].Poll(*stream, format, isHeard ? Volume() : 0);
  }
}
