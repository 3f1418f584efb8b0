#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/conductor/BeatMasterSink.h"

class Loader;
class MasterAudio;
class MidiParserMgr;

/// The conductor of one song: it loads the chart and the audio, and then turns the song's time into
/// positions, beats and chart events. The game owns it; the song data must outlive it.
class BeatMaster : private SongParserSink {
 public:
  BeatMaster(SongData* songData, int numPlayers);
  ~BeatMaster() override;

  void RegisterSink(BeatMasterSink& sink) { mSinks.push_back(&sink); }

  /// `song` describes both the chart and the audio. Without `sync` the load manager does the work,
  /// and `tracks` and the receivers must outlive it.
  void Load(DataArray* song, int numDifficulties, PlayerTrackConfigList* tracks, bool sync,
            SongDataValidate validate = kSongDataNoValidation,
            std::span<MidiReceiver* const> receivers = {});
  /// The chart is in and the audio has begun to buffer.
  bool IsLoaded() const { return mLoaded; }
  /// The load is over and the song cannot be played; IsLoaded stays false.
  bool LoadFailed() const { return mSongData->Fail(); }

  /// Once a frame, before the players.
  void Poll(float ms);
  void Jump(float ms);
  /// Back to the start of the song.
  void Reset();
  void ResetAudio();

  MasterAudio* GetAudio() const { return mAudio.get(); }
  MidiParserMgr* GetMidiParserMgr() const { return mMidiParserMgr.get(); }
  SongData* GetSongData() const { return mSongData; }
  const SongPos& GetSongPos() const { return mSongPos; }
  /// The track whose gems tell whose turn it is.
  void SetActivePlayerTrack(int track) { mActivePlayerTrack = track; }

 private:
  class BeatMasterLoader;

  static constexpr int kNoMask = -1;

  void LoaderPoll();
  void CheckBeat();
  void CheckSubmixes(int tick);
  /// Until the first gem, nobody is known to play.
  void ResetActivePlayer(float ms);
  void CheckActivePlayer(float ms);
  void ExportInitialSubmixes();
  void ExportSubmix(int track, std::string_view mix);
  void HandleBeatCallback(Symbol name);

  void AddTrack(int, Symbol, Symbol, bool) override { mNextSubmix.push_back(0); }
  void AddMultiGem(int, const GameGem&) override {}
  void AddPhrase(BeatmatchPhraseType, int, const Phrase&) override {}

  SongData* mSongData;
  std::vector<BeatMasterSink*> mSinks;
  DataArrayPtr mCallbacks;
  bool mRecording = false;
  std::unique_ptr<MidiParserMgr> mMidiParserMgr;
  std::unique_ptr<MasterAudio> mAudio;

  DataArrayPtr mSongConfig;
  PlayerTrackConfigList* mTrackConfig = nullptr;
  std::unique_ptr<Loader> mLoader;
  bool mLoaded = false;

  SongPos mSongPos;
  SongPos mLastSongPos;
  std::vector<int> mNextSubmix;  ///< By track.
  int mActivePlayerTrack = 0;
  int mLastPlayerMask = kNoMask;
  int mPlayerGemIndex = 0;
};
