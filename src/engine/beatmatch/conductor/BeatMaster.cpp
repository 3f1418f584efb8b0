#include "engine/beatmatch/conductor/BeatMaster.h"

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/math/Scalar.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataContext.h"

/// Lends the chart the load manager's time. It is destroyed when the work is done.
class BeatMaster::BeatMasterLoader : public Loader {
 public:
  explicit BeatMasterLoader(BeatMaster& master) : Loader(FilePath(), kLoadFront), mMaster(master) {}

  bool IsLoaded() const override { return false; }

 private:
  void PollLoading() override { mMaster.LoaderPoll(); }

  BeatMaster& mMaster;
};

BeatMaster::BeatMaster(SongData* songData, int numPlayers) : mSongData(songData) {
  mSongData->AddSink(this);
  const DataArray* config = SystemConfig("beatmatcher");
  config->FindData("recording", mRecording, false);
  mCallbacks = config->FindArray("callbacks", false);
  mMidiParserMgr = std::make_unique<MidiParserMgr>(songData);
  TheBeatMatchOutput->Enable(mRecording);
  if (String path; config->FindData("playback", path, false)) TheBeatMatchPlayback->LoadFile(path);
  Reset();
  mAudio = std::make_unique<MasterAudio>(config->FindArray("audio"), numPlayers, this, songData);
}

BeatMaster::~BeatMaster() = default;

void BeatMaster::Load(DataArray* song, int numDifficulties, PlayerTrackConfigList* tracks,
                      bool sync, SongDataValidate validate,
                      std::span<MidiReceiver* const> receivers) {
  mSongConfig = song;
  mTrackConfig = tracks;
  std::vector<MidiReceiver*> allReceivers(receivers.begin(), receivers.end());
  allReceivers.push_back(mMidiParserMgr.get());
  mSongData->Load(song, numDifficulties, tracks, allReceivers, sync, validate);
  mLoaded = false;
  mLoader = std::make_unique<BeatMasterLoader>(*this);
  if (sync) TheLoadMgr->PollUntilLoaded(mLoader.get());
}

void BeatMaster::LoaderPoll() {
  if (!mSongData->Poll()) return;
  if (!LoadFailed()) {
    mAudio->Load(mSongConfig, mTrackConfig);
    mMidiParserMgr->FinishLoad();
    mLoaded = true;
  }
  mLoader.reset();
}

void BeatMaster::Poll(float ms) {
  TheBeatMatchPlayback->Poll(ms);
  mSongPos = mSongData->CalcSongPos(ms);
  for (BeatMasterSink* sink : mSinks) sink->UpdateSongPos(mSongPos);
  mMidiParserMgr->Poll();
  CheckBeat();
  CheckSubmixes(TruncateToInt(mSongPos.totalTick));
  CheckActivePlayer(ms);
  mAudio->Poll();
}

void BeatMaster::Jump(float ms) {
  mSongPos = mLastSongPos = mSongData->CalcSongPos(ms);
  ResetActivePlayer(ms);
  mMidiParserMgr->Reset(TruncateToInt(mSongPos.totalTick));
  TheBeatMatchPlayback->Jump(ms);
  mAudio->Jump(ms);
}

void BeatMaster::Reset() {
  mLastSongPos = {};
  ResetActivePlayer(0);
  std::ranges::fill(mNextSubmix, 0);
  ExportInitialSubmixes();
  mMidiParserMgr->Reset();
  if (mRecording) TheBeatMatchOutput->Reset();
  TheBeatMatchPlayback->Jump(0);
  HandleBeatCallback("reset");
  ResetAudio();
}

void BeatMaster::ResetAudio() {
  // In the frame in which it begins to play, it is still at 0.
  if (mAudio && (mAudio->IsPlaying() || mAudio->GetTime() != 0)) mAudio->Jump(0);
}

void BeatMaster::CheckBeat() {
  constexpr int kEighth = kTicksPerBeat / 2;
  constexpr int kSixteenth = kTicksPerBeat / 4;
  const int beat = TruncateToInt(mSongPos.totalBeat);
  if (beat != TruncateToInt(mLastSongPos.totalBeat)) {
    DataVariable("beat") = beat;
    HandleBeatCallback("beat");
    for (BeatMasterSink* sink : mSinks) sink->Beat(mSongPos.measure, mSongPos.beat);
  }
  if (mSongPos.measure != mLastSongPos.measure) {
    DataVariable("measure") = mSongPos.measure;
    HandleBeatCallback("downbeat");
  }
  if (mSongPos.tick / kEighth != mLastSongPos.tick / kEighth) HandleBeatCallback("eighth_note");
  if (mSongPos.tick / kSixteenth != mLastSongPos.tick / kSixteenth) {
    HandleBeatCallback("sixteenth_note");
  }
  mLastSongPos = mSongPos;
}

void BeatMaster::HandleBeatCallback(Symbol name) {
  if (!mCallbacks) return;
  if (DataArray* script = mCallbacks->FindArray(name, false)) script->ExecuteScript(1, nullptr);
}

void BeatMaster::CheckSubmixes(int tick) {
  for (int track = 0; track < std::ssize(mNextSubmix); ++track) {
    const auto mixes = mSongData->GetSubmixes(track)->Infos();
    for (int& next = mNextSubmix[track]; next < std::ssize(mixes) && mixes[next].tick <= tick;) {
      ExportSubmix(track, mixes[next++].value);
    }
  }
}

void BeatMaster::ExportInitialSubmixes() {
  for (int track = 0; track < std::ssize(mNextSubmix); ++track) {
    const auto mixes = mSongData->GetSubmixes(track)->Infos();
    if (!mixes.empty()) ExportSubmix(track, mixes.front().value);
  }
}

void BeatMaster::ExportSubmix(int track, std::string_view mix) {
  for (BeatMasterSink* sink : mSinks) sink->HandleSubmix(track, mix);
}

void BeatMaster::ResetActivePlayer(float ms) {
  mPlayerGemIndex = 0;
  mLastPlayerMask = kNoMask;
  for (BeatMasterSink* sink : mSinks) sink->ActivePlayersChanged(ms, kNoMask);
}

void BeatMaster::CheckActivePlayer(float ms) {
  if (mActivePlayerTrack < 0 || mActivePlayerTrack >= mSongData->NumTracks()) return;
  const GameGemList& gems = *mSongData->GetGemList(mActivePlayerTrack);
  while (mPlayerGemIndex < gems.NumGems() && gems.TimeAt(mPlayerGemIndex) <= ms) {
    const int players = gems.GetGem(mPlayerGemIndex++).players;
    if (std::exchange(mLastPlayerMask, players) == players) continue;
    for (BeatMasterSink* sink : mSinks) sink->ActivePlayersChanged(ms, players);
  }
}
