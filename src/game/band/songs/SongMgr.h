#pragma once

#include <array>
#include <map>
#include <span>
#include <unordered_map>
#include <vector>

#include "game/band/songs/ContentMgr.h"
#include "game/band/songs/Jukebox.h"

class DuviUserMgr;
class MetaPerformer;

enum SongType : int { kAllSongs = 0, kDiscSongs = 1 };

/// How closely a song's parts must fit a band. Scripts and game modes use these numbers.
enum MissingPartType : int {
  kMissingBothGuitarsNeeded = 0,  ///< By controller; two guitars need a guitar and a bass part.
  kMissingEitherGuitar = 1,       ///< By controller; one of the two parts does for both.
  kMissingChosenParts = 2,        ///< By the part that each player has chosen.
  kMissingNever = 3,
};

/// The catalogue of songs, from the files "songs.dta" of the disc and the packs; scripts know it as
/// "song_mgr". docs/songs.md describes a record. Records are checked as they come in, so no query
/// fails: an unknown song gives empty text, zero or the stated default.
class SongMgr : public virtual Vtn::Object, public ContentMgr::Callback {
 public:
  /// The highest "version" of a record that can be played.
  static constexpr int kSongVersion = 10;
  /// For a bound of GetValidSongs.
  static constexpr float kAnyRank = -1;

  /// Makes TheSongMgr, empty until the content manager's next refresh.
  static void Init();
  static void Terminate();

  SongMgr();
  ~SongMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  // The records, in the order of their arrival

  int NumSongs() const { return static_cast<int>(mSongs.size()); }
  Symbol Song(int index) const { return mSongs[index]; }
  bool HasSong(Symbol song) const { return mRecords.contains(song); }
  /// Null for an unknown song.
  DataArray* Data(Symbol song) const;
  /// Takes in the records of one file, whose paths start from `folder`. The first record of a name
  /// stays; a broken one is reported and left out.
  void AddSongData(DataArray* file, std::string_view folder, ContentLocT location);

  // What a record says

  String SongName(Symbol song) const;
  String SongArtist(Symbol song) const;
  /// The artist, with the words that lead up to it.
  String ByLine(Symbol song) const;
  String SongAlbum(Symbol song) const;
  /// -1 when not given.
  int SongAlbumTrack(Symbol song) const;
  String SongPack(Symbol song) const;
  int AnimTempo(Symbol song) const;
  float SongScrollSpeed(Symbol song) const;
  Symbol VocalGender(Symbol song) const;
  Symbol Genre(Symbol song) const;
  Symbol Decade(Symbol song) const;
  int YearReleased(Symbol song) const;
  int BasePoints(Symbol song) const;
  /// In cents.
  float TuningOffset(Symbol song) const;
  /// Null when not given.
  DataArray* GetVideoVenues(Symbol song) const;
  /// Leaves both as they are when the song has no preview.
  void SongPreviewTimes(Symbol song, float& startMs, float& endMs) const;
  int GetVersion(Symbol song) const;
  bool CheckVersion(Symbol song) const;
  bool IsTutorial(Symbol song) const;
  bool IsFake(Symbol song) const;
  bool IsPrivate(Symbol song) const { return IsTutorial(song) || IsFake(song); }
  bool IsDownload(Symbol song) const;
  bool IsOnDisc(Symbol song) const;
  bool IsExported(Symbol song) const;
  bool IsMaster(Symbol song) const;

  // Its files

  /// The block that describes the audio and the chart for the present band; null for no song.
  DataArray* SongAudioData(Symbol song) const;
  /// The path of the audio, without an extension.
  String SongPath(Symbol song) const;
  String SongFilePath(Symbol song, std::string_view suffix) const;
  /// Empty when the song has none.
  String GetAlbumArtPath(Symbol song) const;
  String GetPanPath(Symbol song) const { return SongFilePath(song, ".pan"); }
  String Bank(Symbol song) const;
  /// The instrument's place in the block's "tracks", or -1.
  int TrackNumOfInstrument(Symbol song, Symbol instrument) const;
  /// What the content manager must mount for the song; empty when there is nothing to mount.
  Symbol ContentName(Symbol song) const { return IsDownload(song) ? song : Symbol(); }
  bool IsSongMounted(Symbol song) const;

  // Difficulty. A part is "guitar", "bass", "vocals", "drum", or "duvi" for the whole band.

  bool IsRanked(Symbol song) const;
  /// 0 when the song lacks the part.
  float SongPartRank(Symbol song, Symbol part) const;
  /// Easiest first.
  const std::vector<Symbol>& RankedSongs(Symbol part, SongType type) const;
  /// The song's place in that list; the list's length when it is not there.
  int Rank(Symbol song, Symbol part, SongType type) const;
  int NumRankTiers(Symbol part) const;
  int RankTier(float rank, Symbol part) const;
  int RankTier(Symbol song, Symbol part) const { return RankTier(SongPartRank(song, part), part); }
  Symbol RankTierToken(int tier) const;

  // Choosing

  bool IsUnlockable(Symbol song) const { return IsRanked(song) && !IsDownload(song); }
  bool IsUnlocked(Symbol song) const;
  /// The songs that players may see, in the catalogue's order.
  void GetRankedSongs(std::vector<Symbol>& out, bool onlyUnlocked,
                      const std::vector<Symbol>* allowedParts = nullptr) const;
  bool HasAllowedPart(Symbol song, std::span<const Symbol> parts) const;
  bool HasMissingParts(Symbol song, MissingPartType type, const MetaPerformer& performer,
                       DuviUserMgr& users) const;
  /// Fills `out` with the names of the parts that the song lacks.
  void FindMissingParts(Symbol song, DataArray* out) const;
  /// Those that the band could add to its set.
  void GetValidSongs(const MetaPerformer& performer, DuviUserMgr& users, MissingPartType type,
                     bool onlyUnlocked, std::vector<Symbol>& out, float minRank = kAnyRank,
                     float maxRank = kAnyRank) const;
  /// One of those that has not been played lately, of any rank if need be; empty when there is
  /// none.
  Symbol GetRandomSong(const MetaPerformer& performer, DuviUserMgr& users, MissingPartType type,
                       bool onlyUnlocked, float minRank = kAnyRank, float maxRank = kAnyRank) const;
  void AddRecentSong(Symbol song) { mJukebox.Play(song); }

  // Agreeing on the songs of an online session: each machine sends its own to the leader, who sends
  // back those that all have. A disc song that anybody has unlocked is unlocked for all.

  bool IsSongShared(Symbol song) const;
  void ResetSharedSongs();
  void SendSongsToLeader();
  /// What a machine tells of its songs.
  std::vector<Symbol> SongsToSend() const;
  /// On the leader's machine: the songs of another one have come.
  void ProcessRemoteSharedSongs(uint32_t machine, const std::vector<Symbol>& remote);
  /// There too: whoever stays may have more songs in common than with those who have left.
  void ShareSongsAnew();
  void SendSharedSongList() const;
  void SyncSharedSongs(const std::vector<Symbol>& songs);

  const char* ContentPattern() override { return "songs.dta"; }
  const char* ContentDir() override { return "songs"; }
  const char* ContentDirAlt() override { return "songs_download"; }
  void ContentStarted() override;
  void ContentLoaded(Loader* loader, ContentLocT location, Symbol pack) override;
  void ContentDone() override;

 private:
  struct SongRanking {
    Symbol part;
    std::vector<Symbol> songs;
    std::vector<Symbol> discSongs;
    std::vector<std::pair<float, float>> tiers;  ///< The lowest and highest rank of each.
  };

  /// The entry `key` of the song's record, or null.
  DataArray* Entry(Symbol song, Symbol key) const;
  template <class T>
  T Value(Symbol song, Symbol key, T fallback) const;

  SongRanking BuildRanking(Symbol part) const;
  /// An empty ranking for a name that is no part.
  const SongRanking& RankingOf(Symbol part) const;
  String NameWithChart(Symbol song) const;
  /// Whether another machine's list has the same song, as far as it says.
  bool IsAmong(const std::vector<Symbol>& remote, Symbol song) const;
  void AddSharedUnlocked(const std::vector<Symbol>& songs);
  Symbol OnGetRandomSong() const;
  bool OnHasMissingParts(Symbol song, MissingPartType type) const;

  std::vector<Symbol> mSongs;
  std::unordered_map<Symbol, DataArrayPtr> mRecords;
  std::vector<SongRanking> mRankings;
  std::vector<Symbol> mSharedSongs;
  std::vector<Symbol> mSharedUnlocked;
  std::map<uint32_t, std::vector<Symbol>> mRemoteSongs;  ///< What the leader was sent, by machine.
  Jukebox mJukebox;
};

extern SongMgr* TheSongMgr;
