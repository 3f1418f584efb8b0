#include "game/play/session/CrowdAudio.h"

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/play/session/GamePanel.h"

namespace {

/// A level's loop begins when the reaction to it has been heard.
constexpr float kReactionSeconds = 1;
constexpr float kIntroFadeMs = 1000;

// By ExcitementLevel.
constexpr const char* kRisingCues[] = {"crowd_upto_poor", "crowd_upto_poor", "crowd_upto_norm",
                                       "crowd_upto_good", "crowd_upto_peak"};
constexpr const char* kFallingCues[] = {"crowd_dnto_danger", "crowd_dnto_poor", "crowd_dnto_norm",
                                        "crowd_dnto_good", "crowd_dnto_good"};

float Now() { return TheTaskMgr->Seconds(TaskMgr::kAudioTime); }

}  // namespace

CrowdAudio::CrowdAudio()
    : mConfigVolume(SystemConfig("sound")->Find<float>("crowd_volume")),
      mFader(std::make_unique<Fader>()),
      mClapEarlyMs(SystemConfig("scoring", "crowd")->Find<float>("clap_early_amount_ms")) {
  SetType(Symbol(TheGameConfig->GetVenueDir(TheGameConfig->GetVenue())));
  SetName("crowd_audio", ObjectDir::sMainDir);
  mEnabled = TypeDef() && SystemConfig("sound")->Find<bool>("crowd_audio") &&
             ModeHas("crowd_audio") && !FindProperty("disable").value_or(0).Bool();
  if (!mEnabled) return;
  TheGamePanel->AddSink(this);
  LoadLoops();
}

CrowdAudio::~CrowdAudio() = default;

ObjectDir* CrowdAudio::DataDir() {
  const DataNode& world = DataVariable("world");
  ObjectDir* venue = world.Type() == kDataObject ? world.Obj<ObjectDir>() : nullptr;
  return venue ? venue : Vtn::Object::DataDir();
}

DataArray* CrowdAudio::LevelRow(int level) const {
  return TypeDef()->FindArray("streams", "levels")->FindArray(level);
}

void CrowdAudio::LoadLoops() {
  const auto root = TypeDef()->FindArray("streams")->Find<String>("root");
  for (int level = 0; level < kNumExcitements; ++level) {
    mLoops[level] = Vtn::Object::New<SynthSample>();
    mLoops[level]->SetFile(MakeString("%s/%s_loop.wav", root, LevelRow(level)->Str(2)));
    mLoops[level]->SetIsLooped(true);
  }
}

void CrowdAudio::Poll() {
  if (!mEnabled) return;
  if (mLoopStart && Now() > *mLoopStart) PlayLoop();
  if (mFader->IsFading()) UpdateVolume();
  MaybeClap(Now() * kMsPerSecond);
}

void CrowdAudio::SetExcitement(int level) {
  if (mWaitingForMusic || mGameOver || level < 0 || level >= kNumExcitements) return;
  // A song that is won at the peak gets another cheer.
  const char* cue = (level >= mExcitement ? kRisingCues : kFallingCues)[level];
  if (Sequence* reaction = DataDir()->Find<Sequence>(cue, false)) reaction->Play();
  mExcitement = level;
  ScheduleLoop();
}

void CrowdAudio::ScheduleLoop() { mLoopStart = Now() + kReactionSeconds; }

void CrowdAudio::PlayLoop() {
  mLoopStart.reset();
  if (!mLoops[mExcitement]) return;
  if (mLoopInst && mLoopInst->IsPlaying()) mOldInst = std::move(mLoopInst);
  mLoopInst = mLoops[mExcitement]->NewInst();
  if (!mLoopInst) return;
  mLoopInst->SetBankVolume(LevelRow(mExcitement)->Float(1));
  UpdateVolume();
  mLoopInst->Start();
}

void CrowdAudio::UpdateVolume() {
  const float db =
      mMasterVolume + mConfigVolume + mFader->GetVal() + TheProfileMgr->GetCrowdVolumeDb();
  for (SampleInst* loop : {mLoopInst.get(), mOldInst.get()}) {
    if (loop) loop->SetVolume(db);
  }
}

void CrowdAudio::MaybeClap(float ms) {
  if (!TheGameMode->Rules().crowdReacts || mGameOver) return;
  const int beat = TruncateToInt(MsToBeat(ms + mClapEarlyMs));
  if (std::exchange(mLastClapBeat, beat) == beat) return;
  if (mClapping && TheGamePanel->GetCrowdExcitement() == kExcitementPeak) TheSynth->Play("claps");
}

void CrowdAudio::SetEnabled(bool enabled) {
  TheGamePanel->RemoveSink(this);
  mEnabled = enabled;
  if (!enabled) return TurnOff();
  TheGamePanel->AddSink(this);
  SetExcitement(mExcitement);
}

void CrowdAudio::SetMasterVolume(float db) {
  mMasterVolume = db;
  UpdateVolume();
}

void CrowdAudio::SetPaused(bool paused) {
  mOldInst.reset();
  if (mLoopInst) mLoopInst->Pause(paused);
  if (!paused) UpdateVolume();
}

void CrowdAudio::TurnOff() {
  mLoopInst.reset();
  mOldInst.reset();
}

void CrowdAudio::OnIntro() {
  mGameOver = false;
  HandleType(Message("want_intro"));  // Whatever it answers, there is no stream to play.
  mWantOutroDuck = HandleType(Message("want_outro_duck")).Bool();
  mLoopStart.reset();
  mWaitingForMusic = true;
  mFader->DoFade(0, kIntroFadeMs);
  mLastClapBeat = 0;
  mClapping = true;
}

void CrowdAudio::OnMusicStart() {
  if (mGameOver) return;
  mWaitingForMusic = false;
  mExcitement = -1;  // So that any level is a rise.
  SetExcitement(TheGamePanel->GetCrowdExcitement());
}

void CrowdAudio::OnWin() {
  if (mExcitement < kExcitementNorm) {
    mExcitement = kExcitementNorm;
    ScheduleLoop();
  }
  mGameOver = true;
}

void CrowdAudio::OnLose() { mGameOver = mWantOutroDuck = true; }

void CrowdAudio::OnOutro() {
  if (!mWantOutroDuck) return;
  mFader->DoFade(-Property("results_duck").Float(),
                 Property("results_fade_sec").Float() * kMsPerSecond);
}

DataNode CrowdAudio::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CrowdAudio> kMessages{
      {"play_intro", &CrowdAudio::OnIntro},
      {"music_start", &CrowdAudio::OnMusicStart},
      {"excitement", &CrowdAudio::SetExcitement},
      {"on_win", &CrowdAudio::OnWin},
      {"on_lose", &CrowdAudio::OnLose},
      {"game_outro", &CrowdAudio::OnOutro},
      {"done", &CrowdAudio::mGameOver},
      {"crowd_clap", [](CrowdAudio& self) { self.mClapping = true; }},
      {"crowd_noclap", [](CrowdAudio& self) { self.mClapping = false; }},
      {"enabled", &CrowdAudio::mEnabled},
      {"set_enabled", &CrowdAudio::SetEnabled},
      {"set_paused", &CrowdAudio::SetPaused},
      {"set_volume", &CrowdAudio::SetMasterVolume},
      {"turn_off", &CrowdAudio::TurnOff},
      // A venue's scripts may send these; the crowd here is all samples, and streams nothing.
      {"play_stream", [](CrowdAudio&) {}},
      {"post_load", [](CrowdAudio&) {}},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
