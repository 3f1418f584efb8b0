#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"
#include "game/net/sync/Synchronizable.h"

class DuviUser;
class MetaPerformerHook;
struct PersistentGameData;

/// The set of songs that the band has chosen, how far it has got, and the rules that it plays them
/// under. It is the same on every machine of a session. Scripts know whichever performer is current
/// as "meta_performer".
class MetaPerformer : public Synchronizable, public virtual Vtn::Object {
 public:
  // What a slot of the set holds in place of a song.
  static constexpr char kOpenSlot[] = "any";
  static constexpr char kRandomSlot[] = "random";

  /// After the net layer.
  static void Init();
  static void Terminate();
  /// The tour's band, or else the quick-play performer.
  static MetaPerformer* Current();

  explicit MetaPerformer(std::string_view tag) : Synchronizable(tag) {}

  DataNode Handle(DataArray* msg, bool warn) override;
  void OnSynchronized(uint32_t mask) override;

  // The set

  std::span<const Symbol> Songs() const { return mSongs; }
  int NumSongs() const { return static_cast<int>(mSongs.size()); }
  /// The empty symbol outside the set.
  Symbol SongAt(int index) const;
  bool SongInSet(Symbol song) const;
  /// The first open slot, or -1.
  int NextAnyIndex() const;
  /// An index of NumSongs appends; one outside the set changes nothing.
  virtual void SelectSong(int index, Symbol song) = 0;
  void SetAnySong(Symbol song) { SelectSong(NextAnyIndex(), song); }
  /// The last slot that is not open, or -1.
  virtual int PreviousSongSelection() const { return -1; }
  /// Opens that slot again and returns the song that it held.
  virtual Symbol RevertSongSelection() { return {}; }
  virtual void OnFinalizeSetlist() {}
  /// Empties the set on this machine only.
  void ResetSongs();
  virtual void Clear() { ResetSongs(); }
  /// "bass" or "guitar" when a song of the set lacks the other one; else the empty symbol.
  Symbol RequiredSetPart() const;
  virtual Symbol RequiredPart() const { return RequiredSetPart(); }

  // Whose turn it is to choose

  /// Null when anybody may.
  virtual DuviUser* SongSelectUser() const { return nullptr; }
  virtual void AdvanceSongSelectUser() {}
  /// Whether that user's machine, rather than the leader's, may change the set.
  virtual void SetSongSelectSync(bool) {}

  // Progress

  /// The song to play now; the empty symbol when there is none.
  virtual Symbol Song() const = 0;
  /// The empty symbol before the first.
  Symbol CompletedSong() const { return SongAt(NumCompleted() - 1); }
  int NumCompleted() const { return static_cast<int>(mCompletedStars.size()); }
  bool IsFirstSong() const { return NumCompleted() == 0; }
  bool IsLastSong() const { return NumCompleted() == NumSongs() - 1; }
  bool IsSetComplete() const { return NumCompleted() == NumSongs(); }
  /// Unlocks the current song and, unless `noSave`, records its score. The set does not advance.
  /// The unnamed results are for the performers of a tour.
  virtual void CompleteSong(int stars, int score, int, int, float, bool noSave);
  virtual void AdvanceSong(int stars) { mCompletedStars.push_back(stars); }
  bool CanUpdateScoreLeaderboards();
  bool SongEndsWithEndgameSequence() const { return IsWinning() && IsLastSong(); }

  // The rules of a tour event or a battle

  virtual bool IsWinning() const = 0;
  virtual int MinDifficultySelect() const = 0;
  /// What carries over from song to song; null when nothing does.
  virtual PersistentGameData* GetPersistentGameData() = 0;
  virtual bool GetNoOverdrive() const = 0;
  virtual bool GetNoCrowdMeter() const = 0;
  virtual bool GetNoBackFromBrink() const = 0;
  virtual WinMetric GetWinMetric() const = 0;

  virtual float GetDaziTargetStartAccumScore() const = 0;
  virtual float GetDaziTargetEndAccumScore() const = 0;
  /// Null when there is no battle.
  virtual const char* GetDaziRivalDuviName() const = 0;
  virtual int GetDaziRivalDuviScore() const = 0;
  virtual int GetDaziRivalDuviStars() const = 0;
  virtual bool GetDaziBattleIsBrandNew() const = 0;
  virtual String GetDuviIcon() const = 0;
  virtual String GetDaziRivalDuviIcon() const = 0;
  virtual String GetDaziRivalDuviIconPath() const = 0;

 protected:
  std::vector<Symbol> mSongs;
  std::vector<int32_t> mCompletedStars;  ///< One for each song completed, in the set's order.

 private:
  void RecordScores(Symbol song, int stars, int score) const;

  static std::unique_ptr<MetaPerformerHook> sScriptHook;
};

/// The performer of every mode outside the tour: no battle, nothing switched off, won by score.
class QuickplayPerformer : public MetaPerformer {
 public:
  explicit QuickplayPerformer(std::string_view tag = "quickplay_performer") : MetaPerformer(tag) {}

  DataNode Handle(DataArray* msg, bool warn) override;
  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  bool HasSyncPermission() const override;
  bool IsWrittenBy(uint32_t machine) const override;

  virtual int GetSongCount() const { return NumSongs(); }
  void SetSongs(DataArrayPtr songs);
  /// Keeps the songs and forgets the progress.
  void Restart();

  void SelectSong(int index, Symbol song) override;
  int PreviousSongSelection() const override;
  Symbol RevertSongSelection() override;
  /// Cuts the set at its first open slot.
  void OnFinalizeSetlist() override;
  void Clear() override;

  DuviUser* SongSelectUser() const override;
  void AdvanceSongSelectUser() override;
  void SetSongSelectSync(bool sync) override { mSongSelectSync = sync; }

  Symbol Song() const override { return SongAt(NumCompleted()); }
  void AdvanceSong(int stars) override;

  bool IsWinning() const override { return false; }
  int MinDifficultySelect() const override { return 0; }
  PersistentGameData* GetPersistentGameData() override { return nullptr; }
  bool GetNoOverdrive() const override { return false; }
  bool GetNoCrowdMeter() const override { return false; }
  bool GetNoBackFromBrink() const override { return false; }
  WinMetric GetWinMetric() const override { return kWinMetricScore; }

  float GetDaziTargetStartAccumScore() const override { return 0; }
  float GetDaziTargetEndAccumScore() const override { return 0; }
  const char* GetDaziRivalDuviName() const override { return nullptr; }
  int GetDaziRivalDuviScore() const override { return 0; }
  int GetDaziRivalDuviStars() const override { return 0; }
  bool GetDaziBattleIsBrandNew() const override { return false; }
  String GetDuviIcon() const override { return {}; }
  String GetDaziRivalDuviIcon() const override { return {}; }
  String GetDaziRivalDuviIconPath() const override { return {}; }

 private:
  /// The one who chooses the next song, if that goes round; or else null.
  const DuviUser* Writer() const { return mSongSelectSync ? SongSelectUser() : nullptr; }
  void OnSetSong(Symbol song, std::optional<int> index);
  void SendNow();

  int32_t mSongSelectUser = 0;  ///< The user number at which the search for the chooser starts.
  bool mSongSelectSync = false;
};
