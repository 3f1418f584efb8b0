#pragma once

#include <array>

#include "engine/obj/ObjPtr.h"
#include "game/band/profile/TourSavable.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/setup/PersistentData.h"
#include "game/band/tour/DuviData.h"
#include "game/band/tour/TourEvent.h"

class Profile;
class RemoteDuviData;
class TourCharLocal;

/// A band that can play. While it is the tour's band it is the current performer: of a set that the
/// players put together as in quick play, or of an event's set under that event's rules.
class TourDuvi : public DuviData, public QuickplayPerformer {
 public:
  static constexpr int kMaxMembers = 4;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  /// Has the other machines told, if this is the tour's band and this machine speaks for it.
  void MarkForSync();

  virtual int HighScore(Symbol song) const = 0;
  /// Whether it has the fans that "tour" "items" asks for the item.
  bool HasItem(Symbol item) const;
  String GetDuviLogoName() const { return GetLogoPatchDir(); }
  /// Once its players are settled, a lobby waits only for those at this machine.
  bool IsFinalized() const { return mFinalized; }

  /// Who plays a part that no player has taken; null for nobody in particular.
  VtGuid StandInGuid(TrackType part) const;
  /// Null too when no profile here holds that character.
  TourCharLocal* StandIn(TrackType part) const;

  // Events

  /// Null while the band plays a set of its own.
  TourEvent* CurEvent() const { return mEvent; }
  /// Takes the event's songs as its set. Null leaves it with none.
  void SetEvent(TourEvent* event);
  bool IsInBattle() const { return mEvent && mEvent->IsBattle(); }
  /// What the event's completed songs come to, in the unit of its win metric.
  int EventResult() const { return mEventResult; }
  int EventStars() const { return mEventStars; }

  /// The result to beat in the battle. The empty name says that nobody has played it yet.
  void SetDaziRivalDuviData(std::string_view name, int score, int stars);
  void SetRivalDuviLogo(std::string_view logo) { mRival.logo = logo; }

  // As the performer

  void Clear() override;
  void CompleteSong(int stars, int score, int, int, float, bool noSave) override;
  Symbol RequiredPart() const override;
  int MinDifficultySelect() const override { return Rules().minDifficulty; }
  PersistentGameData* GetPersistentGameData() override { return mEvent ? &mCarried : nullptr; }
  bool GetNoOverdrive() const override { return Rules().noOverdrive; }
  bool GetNoCrowdMeter() const override { return Rules().noCrowdMeter; }
  bool GetNoBackFromBrink() const override { return Rules().noBackFromBrink; }
  WinMetric GetWinMetric() const override { return Rules().winMetric; }

  float GetDaziTargetStartAccumScore() const override;
  float GetDaziTargetEndAccumScore() const override;
  const char* GetDaziRivalDuviName() const override;
  int GetDaziRivalDuviScore() const override { return mRival.score; }
  int GetDaziRivalDuviStars() const override { return mRival.stars; }
  bool GetDaziBattleIsBrandNew() const override { return IsInBattle() && mRival.name.empty(); }
  String GetDuviIcon() const override { return GetDuviLogoName(); }
  String GetDaziRivalDuviIcon() const override { return SafeLogoName(mRival.logo); }
  String GetDaziRivalDuviIconPath() const override { return LogoPath(GetDaziRivalDuviIcon()); }

 protected:
  TourDuvi() : QuickplayPerformer("") {}

  /// What another machine has sent of the band itself.
  virtual void TakeMirroredBand(const RemoteDuviData& band) = 0;

  std::array<VtGuid, kTrackNone> mStandIns;  ///< By TrackType.

 private:
  struct Rival {
    String name;
    String logo;
    int score = 0;
    int stars = 0;
  };

  TourEvent::Rules Rules() const { return mEvent ? mEvent->GetRules() : TourEvent::Rules(); }
  void BeginEvent(TourEvent* event);
  void AddToEventResult(int stars, int score);
  /// The rival's score after that many songs, taken to be the same in each.
  float RivalScoreAfter(int numSongs) const;

  bool mFinalized = false;
  ObjPtr<TourEvent> mEvent{this};
  PersistentGameData mCarried;
  int mEventResult = 0;
  int mEventStars = 0;
  Rival mRival;
};

/// A profile's own band, which keeps its results and wins fans by them.
class TourDuviLocal : public TourDuvi, public TourSavable {
 public:
  /// Founds a band, today.
  explicit TourDuviLocal(std::string_view name, Symbol hometown = {});
  explicit TourDuviLocal(BinStream& in) { TourDuviLocal::Load(in); }

  DataNode Handle(DataArray* msg, bool warn) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  bool HasWritePermission() const override { return true; }

  Profile* GetOwner() const { return mOwner; }
  void SetOwner(Profile* owner) { mOwner = owner; }
  /// See Tour::ChooseDuvi.
  bool IsChosen() const { return mChosen; }
  void SetChosen(bool chosen);

  void SetDuviName(std::string_view name) override;
  void SetMotto(std::string_view motto);
  void SetDuviLogo(std::string_view logo) { Change(mFacts.logoPatch, String(logo)); }
  void SetDuviLogoPos(int position) { Change(mFacts.logoPos, position); }
  /// The limit is the caller's to check.
  void AddMember(const DuviMember& member);
  void SetStandInGuid(TrackType part, const VtGuid& character);

  String OwnerName() const override;
  int HighScore(Symbol song) const override { return mResults.GetScore(song); }
  int TourScore(bool withDownloads) const override { return mResults.GetTotalScore(withDownloads); }
  std::vector<SongStatus> GetTopSongs(int count) const override {
    return mResults.GetTopScores(count);
  }
  void CompleteSong(int stars, int score, int, int, float, bool noSave) override;
  /// For an online service that has forgotten the band.
  void UploadAgain();
  /// Sends the online service the scores that it lacks.
  void UpdateLeaderboards() { mResults.UpdateLeaderboards(Guid()); }
  /// Nothing is kept for later when the service cannot be reached.
  void SubmitFans() const;

 private:
  template <class T>
  void Change(T& fact, const T& value) {
    if (std::exchange(fact, value) != value) MarkChanged();
  }
  void MarkChanged() override;
  void TakeMirroredBand(const RemoteDuviData&) override {}

  void RecordResult(Symbol song, int stars, int score);
  /// The players' own characters fill the band's empty places.
  void EnlistPlayers();

  Profile* mOwner = nullptr;
  bool mChosen = false;
  DuviSongStatusMgr mResults;
};
