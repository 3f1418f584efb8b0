#include "game/menus/songselect/SongPreview.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/math/SongTime.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/setup/GameMode.h"
#include "game/band/songs/SongMgr.h"
#include "game/menus/shell/MetaPanel.h"

SongPreview* TheSongPreview = nullptr;

namespace {

constexpr float kFadedDb = -48;
constexpr float kPartFadeMs = 250;
constexpr float kDefaultLengthMs = 15'000;

/// The channels of an entry stand in it as numbers, or in a list.
bool ListsChannel(const DataArray* entry, int channel) {
  return entry && std::ranges::any_of(entry->Nodes(1), [channel](const DataNode& node) {
           const DataArray* list = node.LiteralArray();
           return list ? list->Contains(channel) : node == channel;
         });
}

/// Outside the song list, practice needs the whole song and not only what describes it.
bool NeedsWholeSong() {
  const UIScreen* screen = TheUI->CurrentScreen();
  return TheGameMode->Rules().isPractice && !(screen && screen->Name() == "song_select_screen");
}

}  // namespace

/// {song_preview song [start_ms end_ms]}
DataNode SongPreview::OnSongPreview(DataArray* call) {
  if (!TheSongPreview) return 0;
  const bool hasExcerpt = call->Size() > 3;
  TheSongPreview->mOverride = hasExcerpt ? Excerpt{call->Float(2), call->Float(3)} : Excerpt{};
  if (hasExcerpt) TheSongPreview->mSong = {};
  TheSongPreview->Start(call->ForceSym(1));
  return 0;
}

DataNode SongPreview::OnForegroundInstrument(DataArray* call) {
  if (TheSongPreview) TheSongPreview->mFgInstrument = call->Sym(1);
  return 0;
}

template <Fader SongPreview::*kFader>
DataNode SongPreview::OnFade(DataArray* call) {
  if (TheSongPreview) (TheSongPreview->*kFader).DoFade(call->Float(1), kPartFadeMs);
  return 0;
}

void SongPreview::Init() {
  Terminate();
  TheSongPreview = new SongPreview;
  DataRegisterFuncs({
      {"song_preview", OnSongPreview},
      {"song_preview_fg_instr", OnForegroundInstrument},
      {"song_preview_fg", OnFade<&SongPreview::mFgFader>},
      {"song_preview_bg", OnFade<&SongPreview::mBgFader>},
      {"song_preview_crowd", OnFade<&SongPreview::mCrowdFader>},
      {"song_preview_vocals", OnFade<&SongPreview::mVocalsFader>},
  });
}

void SongPreview::Terminate() { delete std::exchange(TheSongPreview, nullptr); }

SongPreview::SongPreview() {
  const DataArray* config = SystemConfig("sound", "song_select");
  mLoopForever = config->Find<bool>("loop_forever");
  mFadeTimeMs = config->Find<float>("fade_time") * kMsPerSecond;
  mAttenuationDb = config->Find<float>("attenuation");
  TheContentMgr->RegisterCallback(this);
}

SongPreview::~SongPreview() { TheContentMgr->UnregisterCallback(this); }

void SongPreview::Start(Symbol song) {
  if (song == mSong || (!song.Null() && !TheSongMgr->HasSong(song))) return;
  mSong = song;
  mRestartPending = true;
  for (Fader* fader : {&mFgFader, &mBgFader, &mVocalsFader}) fader->SetVal(0);
  for (Fader* fader : {&mCrowdFader, &mCrowdChannelsFader}) fader->SetVal(kSilentDb);
  if (mState == kPlaying) {
    FadeOut();
  } else if (mState != kFadingOut) {
    DropStream();
  }
}

void SongPreview::Poll() {
  switch (mState) {
    case kIdle:
      if (!mSong.Null() && mRestartPending) Mount();
      break;
    case kMounting:
      if (mContentName.Null()) PreparePreview();
      break;
    case kLoading:
      if (!ThePlatformMgr->IsGuideShowing() && mStream->IsReady()) FadeIn();
      break;
    case kPlaying:
      if (mStream->GetTime() >= mEndMs || mStream->IsFinished()) FadeOut();
      break;
    case kFadingOut:
      if (!mMasterFader.IsFading()) DropStream();
      break;
  }
}

void SongPreview::Mount() {
  const Symbol pack = TheSongMgr->ContentName(mSong);
  if (pack.Null()) return PreparePreview();
  mState = kMounting;
  mContentName = NeedsWholeSong() ? Symbol(MakeString("%s_song", pack)) : pack;
  if (TheContentMgr->MountContent(mContentName)) mContentName = {};
}

void SongPreview::ContentMounted(const char* pack, const char*) {
  if (mContentName == pack) mContentName = {};
}

void SongPreview::ContentFailed(const char* pack) {
  if (!mContentName.Null() && mContentName == pack) Abandon();
}

SongPreview::Excerpt SongPreview::ChooseExcerpt() const {
  if (mOverride.startMs != 0 || mOverride.endMs != 0) return mOverride;
  Excerpt excerpt{0, kDefaultLengthMs};
  TheSongMgr->SongPreviewTimes(mSong, excerpt.startMs, excerpt.endMs);
  return excerpt;
}

void SongPreview::PreparePreview() {
  const DataArray* audio = TheSongMgr->SongAudioData(mSong);
  if (!audio) return Abandon();
  mState = kLoading;
  mRestartPending = mLoopForever;

  // A song may bring a preview that is already mixed.
  const String name = audio->Find<String>("name");
  mStream = TheSynth->NewStream(name + "_prev");
  mEndMs = kDefaultLengthMs;
  if (mStream) return;

  const Excerpt excerpt = ChooseExcerpt();
  mEndMs = excerpt.endMs;
  mStream = TheSynth->NewStream(name, excerpt.startMs);
  if (!mStream) return Abandon();
  SetUpChannels(*audio);
  mStream->SetVolume(-mAttenuationDb);
  mStream->Faders().Add(&mMasterFader);
  mStream->Faders().Add(MetaPanel::MusicLevel());
}

void SongPreview::SetUpChannels(const DataArray& audio) {
  // The record may be a pack's: what is mistyped in it reads as 0.
  const DataErrorTrap trap;
  const auto pans = audio.FindOr("pans", DataArray::New());
  const auto volumes = audio.FindOr("vols", DataArray::New());
  for (int channel = 0; channel < std::min(pans->Size(), mStream->GetNumChanParams()); ++channel) {
    mStream->SetVolume(channel, channel < volumes->Size() ? volumes->Float(channel) : 0);
    mStream->SetPan(channel, pans->Float(channel));
    mStream->ChannelFaders(channel).Add(&ChannelFader(audio, channel));
  }
}

Fader& SongPreview::ChannelFader(const DataArray& audio, int channel) {
  const auto tracks = audio.Find<DataArrayPtr>("tracks");
  const auto isOf = [&](Symbol track) {
    return ListsChannel(tracks->FindArray(track, false), channel);
  };
  if (isOf(mFgInstrument)) return mFgFader;
  if (isOf("crowd")) return mCrowdFader;
  if (ListsChannel(audio.FindArray("crowd_channels", false), channel)) return mCrowdChannelsFader;
  return isOf("vocals") ? mVocalsFader : mBgFader;
}

void SongPreview::FadeIn() {
  mMasterFader.SetVal(kFadedDb);
  mMasterFader.DoFade(0, mFadeTimeMs);
  mStream->Play();
  mState = kPlaying;
}

void SongPreview::FadeOut() {
  mMasterFader.DoFade(kFadedDb, mFadeTimeMs);
  mState = kFadingOut;
}

void SongPreview::DropStream() {
  mStream.reset();
  mContentName = {};
  mState = kIdle;
}

void SongPreview::Abandon() {
  mSong = {};
  DropStream();
}
