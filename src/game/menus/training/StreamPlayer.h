#pragma once

#include <memory>
#include <span>

#include "engine/obj/Object.h"

class Stream;

/// Plays one streamed sound at a time, and starts it as soon as it is ready. Its owner polls it
/// once a frame. A sound's level in dB is its volume times the master volume.
class StreamPlayer : public Vtn::Object {
 public:
  StreamPlayer();
  ~StreamPlayer() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// These two drop what was playing, even if the new sound cannot be opened.
  void PlayFile(std::string_view file, float volume, bool loop);
  /// `format` is a file extension. The bytes must last as long as HasStream.
  void PlayBuf(std::span<const uint8_t> bytes, Symbol format, float volume, bool loop);
  void StopPlaying();
  /// Playing goes on from the same place at the first Poll after the pause.
  void SetPaused(bool paused);
  void SetMasterVolume(float volume);
  void Poll();

  bool IsPlaying() const;
  /// Also while the sound is being prepared, or paused.
  bool HasStream() const { return mStream != nullptr; }

 private:
  void Take(std::unique_ptr<Stream> stream, float volume, bool loop);

  std::unique_ptr<Stream> mStream;
  float mMasterVolume = 1;
  float mVolume = 1;
  bool mStarted = false;
  bool mPaused = false;
};
