#include "game/menus/training/StreamPlayer.h"

#include "engine/obj/MessageTable.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"

StreamPlayer::StreamPlayer() = default;

StreamPlayer::~StreamPlayer() { StopPlaying(); }

DataNode StreamPlayer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<StreamPlayer> kMessages{
      {"set_volume", &StreamPlayer::SetMasterVolume},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void StreamPlayer::PlayFile(std::string_view file, float volume, bool loop) {
  StopPlaying();
  Take(TheSynth->NewStream(file), volume, loop);
}

void StreamPlayer::PlayBuf(std::span<const uint8_t> bytes, Symbol format, float volume, bool loop) {
  StopPlaying();
  Take(TheSynth->NewBufStream(bytes, format), volume, loop);
}

void StreamPlayer::Take(std::unique_ptr<Stream> stream, float volume, bool loop) {
  mStream = std::move(stream);
  mVolume = volume;
  mStarted = false;
  // At once, or a short sound would have been read to its end by then.
  if (mStream && loop) mStream->SetJump(Stream::kStreamEnd, 0);
}

void StreamPlayer::StopPlaying() {
  if (mStream) mStream->Stop();
  mStream.reset();
}

void StreamPlayer::SetPaused(bool paused) {
  mPaused = paused;
  if (paused && IsPlaying()) mStream->Stop();
}

void StreamPlayer::SetMasterVolume(float volume) {
  mMasterVolume = volume;
  if (mStream) mStream->SetVolume(mVolume * mMasterVolume);
}

bool StreamPlayer::IsPlaying() const { return mStream && mStream->IsPlaying(); }

void StreamPlayer::Poll() {
  if (!mStream || mPaused || mStream->IsPlaying()) return;
  if (mStream->IsReady()) {
    if (!std::exchange(mStarted, true)) mStream->SetVolume(mVolume * mMasterVolume);
    mStream->Play();
  } else if (mStarted) {
    StopPlaying();
  }
}
