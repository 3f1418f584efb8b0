#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudioData.h"
#include "engine/math/Scalar.h"
#include "engine/obj/ObjectDir.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Debug.h"

namespace {

AudioStyle StyleNamed(Symbol name) { return name == "slip" ? kAudioSlip : kAudioUnmute; }

}  // namespace

/// The audio entries of a song's record.
struct MasterAudio::Description {
  explicit Description(const DataArray* song)
      : name(song->Find<String>("name")),
        tracks(song->Find<DataArrayPtr>("tracks")),
        pans(song->Find<DataArrayPtr>("pans")),
        vols(song->Find<DataArrayPtr>("vols")),
        cores(song->Find<DataArrayPtr>("cores")),
        methods(song->FindOr<DataArrayPtr>("methods", nullptr)),
        crowdChannels(song->FindArray("crowd_channels", false)) {}

  bool ChannelsFit() const {
    const auto exists = [this](int channel) { return channel >= 0 && channel < vols->Size(); };
    return vols->Size() <= Stream::kMaxChannels && std::ranges::all_of(ChannelsIn(tracks), exists);
  }

  String name;
  DataArrayPtr tracks;
  DataArrayPtr pans;
  DataArrayPtr vols;
  DataArrayPtr cores;
  DataArrayPtr methods;  ///< May be null, as may crowdChannels.
  DataArrayPtr crowdChannels;
};

/// What a track's channels are used for.
struct MasterAudio::Role {
  bool played = true;
  int slot = 0;  ///< Its player's place in the band.
  bool vocals = false;
  /// Sung vocals are either a quiet guide, or at full level but able to duck under a singer.
  bool cue = false;
};

MasterAudio::MasterAudio(const DataArray* config, int numPlayers, BeatMaster* master,
                         SongData* songData)
    : mSongData(songData),
      mNumPlayers(numPlayers),
      mSettings(ReadSettings(config, numPlayers)),
      mFaders(std::make_unique<Faders>()),
      mSubmixes(std::make_unique<SubmixCollection>(config->FindArray("submixes", false))) {
  SetName("audio", ObjectDir::sMainDir);
  master->RegisterSink(*this);
}

MasterAudio::~MasterAudio() {
  if (!mStream) return;
  for (const int channel : {0, 1}) mStream->SetFX(channel, false);
}

MasterAudio::Settings MasterAudio::ReadSettings(const DataArray* config, int numPlayers) {
  constexpr float kDefaultCueAttenuation = 12;
  const float multiplayer = config->Find<float>("multiplayer_attenuation");
  const float mute = config->FindOr("mute_volume", kSilentDb);
  return {.multiplayerScale = config->Find<float>("multiplayer_scale"),
          .multiplayer = numPlayers > 1 ? -multiplayer : 0,
          .multiplayerCommon = -config->Find<float>("multiplayer_common_attenuation"),
          .background = -config->Find<float>("background_attenuation"),
          .unplayed = -config->FindOr("unplayed_attenuation", -kSilentDb),
          .cue = -config->FindOr("cue_attenuation", kDefaultCueAttenuation),
          .remote = -config->FindOr("remote_attenuation", 0.0f),
          .mute = mute,
          .pass = config->FindOr("pass_volume", mute),
          .defaultStyle = StyleNamed(config->FindOr("default_style", Symbol()))};
}

void MasterAudio::Load(DataArray* songAudio, const PlayerTrackConfigList* configs) {
  // The record may come from a song pack, so whatever does not fit only fails this song.
  const DataErrorTrap trap;
  const Description song(songAudio);
  if (!trap.Failed() && !song.ChannelsFit()) ScriptError(songAudio, "The channels do not add up");
  if (!trap.Failed()) mStream = TheSynth->NewStream(song.name);
  if (!mStream) ScriptError(songAudio, "There is no such stream");
  if (!trap.Failed()) {
    mReady = true;
    mStream->Faders().Add(&mFaders->master);
    SetupChannels(song);
    for (int track = 0; track < song.tracks->Size(); ++track) SetupTrack(song, track, configs);
  }
  for (int track = NumTracks(); !trap.Failed() && configs && track < configs->NumTracks();
       ++track) {
    const int player = configs->TrackPlayer(track);
    CopyTrack(configs->SourceTrack(track), player == -1 ? 0 : configs->GetConfig(player).slot);
  }
  if (!trap.Failed()) return;

  Warn("Cannot play the audio %s: %s", song.name, trap.Error());
  mFailed = true;
  mReady = false;
  mTracks.clear();
  mChannels.clear();
  mStream.reset();
}

void MasterAudio::SetupChannels(const Description& song) {
  constexpr float kQuietDb = -40;
  constexpr int kMaxQuietChannels = 3;
  Faders& faders = *mFaders;
  int quietChannels = 0;
  for (int channel = 0; channel < song.vols->Size(); ++channel) {
    if (!IsNumberAnywhereInArray(song.tracks, channel)) {
      if (IsNumberAnywhereInArray(song.crowdChannels, channel)) {
        AttachFaders(channel, {&faders.baseCrowd, &faders.crowd, &faders.practice});
      } else {
        AttachFaders(channel, {&faders.background, &faders.backgroundAtten, &faders.practice});
      }
    }
    float db = song.vols->Float(channel);
    if (db < kQuietDb && ++quietChannels > kMaxQuietChannels) db = kQuietDb;
    mChannels.push_back(
        std::make_unique<ChannelData>(*mStream, channel, db, song.pans->Float(channel),
                                      static_cast<FXCore>(song.cores->Int(channel))));
  }
}

void MasterAudio::SetupTrack(const Description& song, int index,
                             const PlayerTrackConfigList* configs) {
  const DataArrayPtr entry = song.tracks->Array(index);
  const Symbol instrument = entry->Sym(0);
  const Role role = RoleOf(instrument, configs);
  if (!role.played) {
    mTracks.push_back(std::make_unique<TrackData>());
    for (const int channel : ChannelsIn(entry->Node(1))) SetupUnplayedChannel(channel);
    return;
  }
  if (index >= mSongData->NumTracks() || mSongData->GetTrackInfo(index).instrument != instrument) {
    return ScriptError(entry, "The chart's track %d is not for %s", index, instrument);
  }

  const AudioStyle style =
      song.methods ? StyleNamed(song.methods->Sym(index)) : mSettings.defaultStyle;
  const TrackData& track = *mTracks.emplace_back(std::make_unique<TrackData>(
      *mSubmixes, entry, 1, style, mSongData->GetTrackInfo(index).drumStyle));
  if (!track.HasMapping()) return ScriptError(entry, "The submix needs more channels");
  for (const int channel : track.OwnChannels()) SetupTrackChannel(channel, role);
  if (role.vocals) SetNonmutable(index);
}

MasterAudio::Role MasterAudio::RoleOf(Symbol instrument,
                                      const PlayerTrackConfigList* configs) const {
  if (!configs) return {};
  const int player = configs->InstrumentPlayer(instrument, 0);
  if (player == -1) return {.played = false};
  const PlayerTrackConfig& config = configs->GetConfig(player);
  const bool vocals = instrument == "vocals";
  return {.slot = config.slot,
          .vocals = vocals,
          .cue = vocals && (mHeadToHead || !config.notSessionLocal)};
}

void MasterAudio::SetupTrackChannel(int channel, const Role& role) {
  ChannelData& data = *mChannels[channel];
  Faders& faders = *mFaders;
  if (role.vocals) {
    if (role.cue) data.AddLevel(mSettings.cue);
    AttachFaders(channel, {&faders.vocalFail, role.cue ? &faders.vocalCue : &faders.vocalDuck});
  } else {
    data.SetPlayable(true);
    AttachFaders(channel, {&faders.foreground, &faders.multiplayer, &faders.common});
  }

  if (mHeadToHead && mNumPlayers > 1 && !role.vocals) {
    // Rivals are spread from left to right, each with a narrower image of the part.
    const float room = 1 - mSettings.multiplayerScale;
    const float offset = -room + role.slot * 2 * room / (mNumPlayers - 1);
    data.SetPan(mSettings.multiplayerScale * data.GetPan() + offset);
  }

  if (!mAddFaders) return;
  const LocalFaders& local = LocalFaders::Names();
  for (const Symbol name : {local.focus, local.mute, local.remote, local.drumFill}) {
    mStream->ChannelFaders(channel).AddLocal(name);
  }
}

void MasterAudio::SetupUnplayedChannel(int channel) {
  if (!mAddFaders) return;
  Faders& faders = *mFaders;
  AttachFaders(channel,
               {&faders.background, &faders.backgroundAtten, &faders.practice, &faders.remote});
  mChannels[channel]->SetPlayable(false);
  mChannels[channel]->AddLevel(mSettings.background);
}

void MasterAudio::CopyTrack(int sourceIndex, int slot) {
  TrackData* source = FindTrack(sourceIndex);
  if (source) source->copyTrack = NumTracks();
  if (!source || !source->Playable()) {
    mTracks.push_back(std::make_unique<TrackData>());
    return;
  }
  mTracks.push_back(source->HasMoreChannelsAvailable()
                        ? source->CreateSecondaryTrack()
                        : source->CreateCopy(DuplicateChannels(*source)));
  TrackData& copy = *mTracks.back();
  copy.fxCore = kFXCore2;
  for (const int channel : copy.OwnChannels()) {
    SetupTrackChannel(channel, {.slot = slot});
    mChannels[channel]->MoveFX(copy.fxCore);
  }
}

DataArrayPtr MasterAudio::DuplicateChannels(const TrackData& source) {
  const ChannelList originals = source.OwnChannels();
  const DataArrayPtr copies = DataArray::New();
  if (mChannels.size() + originals.size() > Stream::kMaxChannels) {
    Warn("The song has too many channels to give another player a copy of a part");
    return copies;
  }
  mStream->AddVirtualChannels(static_cast<int>(originals.size()));
  for (const int original : originals) {
    const int copy = static_cast<int>(mChannels.size());
    mStream->RemapChannel(original, copy);
    mChannels.push_back(mChannels[original]->Copy(copy));
    copies->Append(copy);
  }
  return copies;
}

void MasterAudio::AttachFaders(int channel, std::initializer_list<Fader*> faders) {
  if (!mAddFaders) return;
  for (Fader* fader : faders) mStream->ChannelFaders(channel).Add(fader);
}
