#include "engine/synth/stream/MetaMusic.h"

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/file/File.h"
#include "engine/os/load/Loader.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Memory.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr const char* kFallbackMusic = "world/arena/streams/crowd_arena_peak";
constexpr float kMuteFadeMs = 1000.0f;

}  // namespace

/// Reads the whole music file, and makes the load manager count it as loading meanwhile.
class MetaMusicLoader : public Loader {
 public:
  MetaMusicLoader(std::unique_ptr<File> file, std::vector<uint8_t>& bytes)
      : Loader(FilePath(), kLoadFront), mFile(std::move(file)) {
    bytes.resize(mFile->Size());
    mFile->ReadAsync(bytes.data(), mFile->Size());
  }

  bool IsLoaded() const override {
    int bytesRead = 0;
    return mFile->ReadDone(bytesRead);
  }

 private:
  void PollLoading() override {}

  std::unique_ptr<File> mFile;
};

MetaMusic::MetaMusic() : mFadeFader(New<Fader>()), mMuteFader(New<Fader>()) {}

MetaMusic::~MetaMusic() = default;

bool MetaMusic::FitsInMemory(std::string_view name) {
  std::unique_ptr<File> file = NewFile(MakeString("%s.mogg", name));
  if (!file) file = NewFile(MakeString("%s.wav", name));
  return file && file->Size() < MemFreeBlockStats(MemFindHeap("main")).largestBytes;
}

void MetaMusic::Load(std::string_view name, bool loop) {
  mName = name;
  mLoop = loop;
  if (const DataArray* config = FindSystemConfig("synth", "metamusic")) {
    config->FindData("fade_time", mFadeSeconds, false);
    config->FindData("volume", mVolumeDb, false);
    config->FindData("play_from_memory", mPlayFromMemory, false);
  }
  if (!mPlayFromMemory) return;

  DeleteMusic();
  auto [file, kind] = TheSynth->NewStreamFile(FitsInMemory(name) ? name : kFallbackMusic);
  mKind = kind;
  mLoader = std::make_unique<MetaMusicLoader>(std::move(file), mBytes);
}

void MetaMusic::DeleteMusic() {
  mStream.reset();
  mLoader.reset();
  mBytes = std::vector<uint8_t>();
  mKind = {};
}

void MetaMusic::Poll() {
  if (mLoader && mLoader->IsLoaded()) mLoader.reset();
  if (!mStream) return;

  if (!mStream->IsPlaying() && mStream->IsReady() && !ThePlatformMgr->IsGuideShowing()) {
    mFadeFader->SetVal(kSilentDb);
    FadeTo(mVolumeDb);
    mStream->Play();
  }
  if (mStream->IsPlaying() && !IsFading() && mFadeFader->GetVal() == kSilentDb) mStream.reset();
}

void MetaMusic::Start() {
  if (mPlayFromMemory && mKind.Null()) return;
  if (mStream && mStream->IsPlaying()) return FadeTo(mVolumeDb);

  NewStream();
  if (!mStream) return;
  mStream->Faders().Add(mMuteFader.get());
  mStream->Faders().Add(mFadeFader.get());
  for (Fader* fader : mExtraFaders) mStream->Faders().Add(fader);
  if (mLoop) mStream->SetJump(Stream::kStreamEnd, 0.0f);
  mStream->SetPan(0, -1.0f);
  mStream->SetPan(1, 1.0f);
}

void MetaMusic::NewStream() {
  mStream.reset();
  if (!mPlayFromMemory) {
    mStream = TheSynth->NewStream(mName);
  } else if (mKind != Synth::kFakeKind) {
    mStream = TheSynth->NewBufStream(mBytes, mKind);
  }
}

void MetaMusic::Stop() {
  if (mStream && mStream->IsPlaying()) {
    FadeTo(kSilentDb);
  } else {
    mStream.reset();
  }
}

void MetaMusic::FadeTo(float db) { mFadeFader->DoFade(db, 1000.0f * mFadeSeconds); }

bool MetaMusic::IsFading() const { return mFadeFader->IsFading(); }

void MetaMusic::Mute() { mMuteFader->DoFade(kSilentDb, kMuteFadeMs); }

void MetaMusic::UnMute() { mMuteFader->DoFade(0.0f, kMuteFadeMs); }

void MetaMusic::AddFader(Fader* fader) { mExtraFaders.push_back(fader); }

DataNode MetaMusic::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MetaMusic> kMessages{
      {"stop", &MetaMusic::Stop},
      {"start", &MetaMusic::Start},
      {"mute", &MetaMusic::Mute},
      {"unmute", &MetaMusic::UnMute},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
