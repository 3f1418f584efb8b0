// The options that hold for everybody: volumes, lag and the rest.

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/rnd/Rnd.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/sequence/FxSend.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"

namespace {

constexpr int32_t kVersion = 3;
constexpr int kFixedBytes = 43;

// In milliseconds.
constexpr float kSongToTaskBase = 58;
constexpr float kSyncOffsetBase = 48;
constexpr std::pair<const char*, float> kPadLags[] = {
    {"wii_guitar", 33},   {"wii_roguitar", -26}, {"wii_drums", 11},
    {"wii_rodrums", -26}, {"wii_remote", -26},   {"wii_classic", -26},
};

// Where each instrument's pair of options begins.
constexpr int kGuitarOptions = 0;
constexpr int kDrumOptions = 2;
constexpr int kVocalOptions = 4;

/// The order in which the record has the flags "played before".
constexpr ControllerType kPlayedOrder[] = {kControllerGuitar, kControllerDrum, kControllerVocals};

float SliderValue(Symbol table, int position) {
  const DataArray* steps = SystemConfig("sound", table);
  return steps->Float(std::clamp(position, 0, steps->Size() - 2) + 1);
}

void SetFader(std::string_view name, float db) {
  if (Fader* fader = TheSynth->Find<Fader>(name)) fader->SetVal(db);
}

Mic* MicOf(const DuviUser* user) {
  return user && user->GetPadNum() >= 0 ? TheSynth->GetMic(user->GetPadNum()) : nullptr;
}

/// A login under a chosen name ends when the saved options have none.
void AdoptSavedUsername(const String& name) {
  if (!TheNet) return;
  Server& server = *TheNet->GetServer();
  const String before = server.GetUsername();
  server.SetUsername(name);
  if (name.empty() && server.IsConnected() && server.GetUsername() != before) server.Logout();
}

}  // namespace

DataNode ProfileMgr::HandleOption(DataArray* msg) {
  using Self = ProfileMgr;
  static const MessageTable<GlobalOptions> kValues{
      {"get_background_volume", &GlobalOptions::backgroundVolume},
      {"get_foreground_volume", &GlobalOptions::foregroundVolume},
      {"get_fx_volume", &GlobalOptions::fxVolume},
      {"get_crowd_volume", &GlobalOptions::crowdVolume},
      {"get_vocal_cue_volume", &GlobalOptions::vocalCueVolume},
      {"get_bass_boost", &GlobalOptions::bassBoost},
      {"get_dolby", &GlobalOptions::dolby},
      {"get_overscan", &GlobalOptions::overscan},
      {"get_mono", &GlobalOptions::mono},
      {"get_sync_preset_ix", &GlobalOptions::syncPreset},
      {"get_sync_offset_raw", &GlobalOptions::syncOffsetRaw},
      {"get_song_to_taskmgr_ms_raw", &GlobalOptions::songToTaskRaw},
      {"get_username", &GlobalOptions::username},
  };
  static const MessageTable<Self> kMessages{
      {"get_played_before", &Self::GetPlayedBefore},
      {"set_played_before", &Self::SetPlayedBefore},
      {"global_options_needs_save", &Self::GlobalOptionsNeedsSave},
      {"get_background_volume_db", &Self::GetBackgroundVolumeDb},
      {"get_foreground_volume_db", &Self::GetForegroundVolumeDb},
      {"get_fx_volume_db", &Self::GetFxVolumeDb},
      {"get_crowd_volume_db", &Self::GetCrowdVolumeDb},
      {"get_vocal_cue_volume_db", &Self::GetVocalCueVolumeDb},
      {"get_song_to_taskmgr_ms", &Self::GetSongToTaskMgrMs},
      {"get_excess_audio_lag", &Self::GetExcessAudioLag},
      {"get_excess_video_lag", &Self::GetExcessVideoLag},
      {"get_sync_offset", &Self::GetSyncOffset},
      {"get_excess_audio_lag_neutral", &Self::GetExcessAudioLagNeutral},
      {"get_excess_video_lag_neutral", &Self::GetExcessVideoLagNeutral},
      {"set_background_volume", &Self::SetBackgroundVolume},
      {"set_foreground_volume", &Self::SetForegroundVolume},
      {"set_fx_volume", &Self::SetFxVolume},
      {"set_crowd_volume", &Self::SetCrowdVolume},
      {"set_vocal_cue_volume", &Self::SetVocalCueVolume},
      {"set_bass_boost", &Self::SetBassBoost},
      {"set_dolby", &Self::SetDolby},
      {"set_overscan", &Self::SetOverscan},
      {"set_mono", &Self::SetMono},
      {"set_sync_preset_ix", &Self::SetSyncPresetIx},
      {"set_sync_offset", &Self::SetSyncOffsetRaw},
      {"set_song_to_taskmgr_ms", &Self::SetSongToTaskMgrMsRaw},
      {"set_excess_audio_lag", &Self::SetExcessAudioLag},
      {"set_excess_video_lag", &Self::SetExcessVideoLag},
      {"update_vocal_volume", &Self::UpdateVocalVolue},
      {"update_mic_gain", &Self::UpdateMicGain},
      {"check_username", [](Self& self) { return !self.GetUsername().empty(); }},
      {"set_username", &Self::SetUsername},
  };
  const DataNode value = kValues.Dispatch<>(mOptions, msg, false);
  return value.IsUnhandled() ? kMessages.Dispatch<>(*this, msg, false) : value;
}

void ProfileMgr::SaveGlobalOptions(BinStream& out) {
  const GlobalOptions& o = mOptions;
  out << kVersion << o.mono << o.syncOffsetRaw << o.songToTaskRaw << o.backgroundVolume;
  out << o.foregroundVolume << o.fxVolume << o.vocalCueVolume << o.bassBoost << o.crowdVolume;
  out << o.dolby << o.syncPreset;
  for (const ControllerType type : kPlayedOrder) out << o.playedBefore[type];
  out << o.overscan;
  for (GameplayOptions& options : mSlotOptions) options.Save(out);
  out << o.username;
  mOptionsChanged = false;
}

void ProfileMgr::LoadGlobalOptions(BinStream& in) {
  GlobalOptions o = mOptions;
  SlotOptions slots;
  const int version = in.ReadInRange(0, kVersion);
  in >> o.mono >> o.syncOffsetRaw >> o.songToTaskRaw >> o.backgroundVolume;
  in >> o.foregroundVolume >> o.fxVolume >> o.vocalCueVolume >> o.bassBoost >> o.crowdVolume;
  in >> o.dolby >> o.syncPreset;
  for (const ControllerType type : kPlayedOrder) in >> o.playedBefore[type];
  in >> o.overscan;
  if (version >= 1) {
    for (GameplayOptions& options : slots) options.Load(in);
  }
  if (version >= 2) in >> o.username;
  if (!std::isfinite(o.syncOffsetRaw + o.songToTaskRaw)) in.SetFailed("the lag is not a number");
  if (in.Fail()) return;

  mOptions = o;
  mOptions.playedBefore[kControllerNone] = true;
  if (version >= 1) mSlotOptions = slots;
  for (GameplayOptions& options : mSlotOptions) options.ClearChanged();
  mOptionsChanged = false;
  AdoptSavedUsername(mOptions.username);
  PushAllOptions();
}

int ProfileMgr::GetGlobalOptionsSize() const {
  return kFixedBytes + mSlotOptions.size() * GameplayOptions::SaveSize() + sizeof(int32_t) +
         mOptions.username.size();
}

void ProfileMgr::SetGlobalOptionsSaveState(ProfileSaveState state) {
  if (state != kSaveStateNoChange) mOptionsSaveState = state;
}

bool ProfileMgr::GlobalOptionsNeedsSave() const {
  // A save also writes the profile, which must not be one that has yet to be loaded.
  const bool isLoaded =
      mOptionsSaveState == kSaveStateValid && mProfile.GetSaveState() == kSaveStateValid;
  return isLoaded && (mOptionsChanged || std::any_of(mSlotOptions.begin(), mSlotOptions.end(),
                                                     std::mem_fn(&GameplayOptions::IsChanged)));
}

void ProfileMgr::PushAllOptions() {
  if (TheSynth) {
    PushToSynth();
    for (const DuviUser* singer : TheDuviUserMgr->GetLocalParticipants()) {
      UpdateVocalVolue(singer->UserNum());
      UpdateMicGain(singer->UserNum());
    }
  }
  if (TheSongInPlay) TheSongInPlay->ApplyOptions();
  if (TheRnd) TheRnd->SetShrinkToSafeArea(!mOptions.overscan);
}

void ProfileMgr::PushToSynth() const {
  SetFader("background_music_level.fade", GetBackgroundVolumeDb());
  SetFader("crowd_level.fade", GetCrowdVolumeDb());
  SetFader("sfx_level.fade", GetFxVolumeDb());
  SetFader("instrument_level.fade", GetForegroundVolumeDb());
  if (FxSend* boost = TheSynth->Find<FxSend>("bass_boost.send")) {
    boost->SetProperty("wet_gain", mOptions.bassBoost ? 0 : kSilentDb);
    boost->SetProperty("dry_gain", mOptions.bassBoost ? kSilentDb : 0);
  }
  TheSynth->SetDolby(mOptions.dolby, false);
  TheSynth->SetMono(mOptions.mono);
}

int ProfileMgr::GetSliderStepCount() { return SystemConfig("sound", "slider")->Size() - 1; }

float ProfileMgr::SliderIxToDb(int position) { return SliderValue("slider", position); }

float ProfileMgr::SliderIxToRatio(int position) { return SliderValue("ratio_slider", position); }

void ProfileMgr::SetVocalCueVolume(int position) {
  if (position >= 0 && position < GetSliderStepCount())
    SetAndPush(mOptions.vocalCueVolume, position);
}

void ProfileMgr::SetOverscan(bool on) {
  if (on != mOptions.overscan) SetAndPush(mOptions.overscan, on);
}

void ProfileMgr::SetSyncPresetIx(int preset) {
  mOptions.syncPreset = preset;
  mOptionsChanged = true;
}

void ProfileMgr::SetUsername(std::string_view name) {
  mOptions.username = name;
  mOptionsChanged = true;
  if (TheNet) TheNet->GetServer()->SetUsername(name);
}

bool ProfileMgr::GetPlayedBefore(int controllerType) const {
  return controllerType >= 0 && controllerType <= kControllerNone &&
         mOptions.playedBefore[controllerType];
}

void ProfileMgr::SetPlayedBefore(int controllerType) {
  if (controllerType < 0 || controllerType > kControllerNone) return;
  const bool isNews = !std::exchange(mOptions.playedBefore[controllerType], true);
  mOptionsChanged |= isNews && controllerType != kControllerNone;
}

float ProfileMgr::GetPadExtraLag(int pad) {
  if (pad < 0) return 0;
  const Symbol type = JoypadControllerTypePadNum(pad);
  for (const auto& [name, lag] : kPadLags) {
    if (type == name) return lag;
  }
  return 0;
}

float ProfileMgr::GetSyncOffset(int pad) const {
  return kSyncOffsetBase + mOptions.syncOffsetRaw - GetPadExtraLag(pad);
}

void ProfileMgr::SetSyncOffsetRaw(float ms) {
  if (ms != mOptions.syncOffsetRaw) SetAndPush(mOptions.syncOffsetRaw, ms);
}

float ProfileMgr::GetSongToTaskMgrMs() const { return mOptions.songToTaskRaw - kSongToTaskBase; }

void ProfileMgr::SetSongToTaskMgrMsRaw(float ms) {
  mOptionsChanged |= std::exchange(mOptions.songToTaskRaw, ms) != ms;
}

float ProfileMgr::GetExcessVideoLag() const { return -(kBaseVideoLag + mOptions.syncOffsetRaw); }

void ProfileMgr::SetExcessVideoLag(float ms) {
  const float audioLag = GetExcessAudioLag();
  SetSyncOffsetRaw(-(ms + kBaseVideoLag));
  SetExcessAudioLag(audioLag);
}

float ProfileMgr::GetExcessAudioLag() const {
  return -(mOptions.songToTaskRaw - kBaseAudioLag + mOptions.syncOffsetRaw);
}

void ProfileMgr::SetExcessAudioLag(float ms) {
  SetSongToTaskMgrMsRaw(-(ms - kBaseAudioLag + mOptions.syncOffsetRaw));
}

GameplayOptions* ProfileMgr::GetGameplayOptionsFromUser(const DuviUser* user) {
  constexpr int kByBandSlot[] = {kGuitarOptions, kDrumOptions, kVocalOptions, kGuitarOptions + 1};
  constexpr int kByController[] = {kDrumOptions, kGuitarOptions, kVocalOptions};
  // These are the choices of the players here.
  if (!user->IsLocalPlayer()) return nullptr;
  const size_t slot = user->GetSlot();
  const ModeRules& mode = TheGameMode->Rules();
  if (!mode.isH2HArrangement && !mode.isDrumTrainer && !mode.isTutorial) {
    return slot < std::size(kByBandSlot) ? &mSlotOptions[kByBandSlot[slot]] : nullptr;
  }
  const size_t controller = user->GetControllerType();
  if (slot > 1 || controller >= std::size(kByController)) return nullptr;
  return &mSlotOptions[kByController[controller] + slot];
}

void ProfileMgr::UpdateVocalVolue(int player) {
  DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  if (Mic* mic = MicOf(user))
    mic->SetVolume(SliderIxToDb(user->GetGameplayOptions()->GetVocalVolume()));
}

void ProfileMgr::UpdateMicGain(int player) {
  DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  if (Mic* mic = MicOf(user))
    mic->SetGain(SliderIxToRatio(user->GetGameplayOptions()->GetMicGain()));
}
