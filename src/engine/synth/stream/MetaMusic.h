#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"

class Fader;
class MetaMusicLoader;
class Stream;

/// The front end's background music: fades in when started and out when stopped. By default it
/// plays from memory, so that loading a screen does not compete with it. The front end's panel owns
/// it, and polls it every frame.
class MetaMusic : public Vtn::Object {
 public:
  MetaMusic();
  ~MetaMusic() override;

  /// `name` has no extension. Music that is missing is silence.
  void Load(std::string_view name, bool loop);
  using Vtn::Object::Load;
  bool Loaded() const { return !mPlayFromMemory || (!mKind.Null() && !mLoader); }
  void Poll();

  /// During the fade-out, fades back in without starting over.
  void Start();
  void Stop();
  void Mute();
  void UnMute();
  /// From Start to the end of the fade-out.
  bool IsPlaying() const { return mStream != nullptr; }
  bool IsFading() const;

  /// It counts from the next time that the music starts over.
  void AddFader(Fader* fader);
  /// Silences the music at once and frees its memory.
  void DeleteMusic();

  static bool FitsInMemory(std::string_view name);

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  void NewStream();
  void FadeTo(float db);

  String mName;
  bool mLoop = false;
  float mFadeSeconds = 1.0f;
  float mVolumeDb = 0.0f;
  bool mPlayFromMemory = true;

  std::vector<uint8_t> mBytes;
  Symbol mKind;  ///< Of mBytes; empty before Load.
  std::unique_ptr<MetaMusicLoader> mLoader;

  std::unique_ptr<Fader> mFadeFader;
  std::unique_ptr<Fader> mMuteFader;
  ObjPtrList<Fader> mExtraFaders{this};
  std::unique_ptr<Stream> mStream;
};
