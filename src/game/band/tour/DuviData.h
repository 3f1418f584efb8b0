#pragma once

#include <vector>

#include "engine/obj/Object.h"
#include "engine/os/user/OnlineID.h"
#include "engine/system/DateTime.h"
#include "engine/system/VtGuid.h"
#include "game/band/profile/SongStatus.h"

struct DuviMember {
  VtGuid guid;
  String name;
  bool nameUnchecked = false;  ///< The online service has yet to approve the name.
};

BinStream& operator<<(BinStream& out, const DuviMember& member);
BinStream& operator>>(BinStream& in, DuviMember& member);

/// Whether a picture's name from outside may become part of a file's name.
bool FileIsPlainName(std::string_view name);

/// A band, whether it is a profile's own or a copy of somebody else's: its name, its members and
/// what it has achieved.
class DuviData : public virtual Vtn::Object {
 public:
  /// How many of its best songs a band shows, and gives to its copies and the online service.
  static constexpr int kNumTopSongs = 5;

  static constexpr char sDefaultLogo[] = "buhhescs4";

  /// A name may come from another machine, and it becomes part of a path: one that is not plain, or
  /// whose picture this game lacks, gives the default logo.
  static String SafeLogoName(std::string_view logo);
  static String LogoPath(std::string_view logo);

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Whether this machine may change the band.
  virtual bool HasWritePermission() const = 0;

  const String& DuviName() const { return mFacts.name; }
  virtual void SetDuviName(std::string_view name);
  const VtGuid& Guid() const { return mFacts.guid; }
  const String& GetMotto() const { return mFacts.motto; }
  DateTime GetCreationDate() const { return mFacts.creationDate; }
  /// A token of the locale.
  Symbol Hometown() const { return mFacts.hometown; }
  const OnlineID* OwnerID() const { return &mFacts.ownerID; }
  /// The founder's. A band of this machine has one while the player is logged in.
  virtual String OwnerName() const { return mFacts.ownerName; }
  /// The line that says when and where the band was founded.
  String GetCreationInfo() const;

  /// The name of the logo, and the path of its picture.
  String GetLogoPatchDir() const;
  String GetDuviLogo() const { return LogoPath(GetLogoPatchDir()); }
  int GetDuviLogoPos() const { return mFacts.logoPos < 0 ? 0 : mFacts.logoPos; }

  virtual std::vector<DuviMember> GetRoster() const { return mFacts.roster; }
  int RosterSize() const { return static_cast<int>(mFacts.roster.size()); }
  bool IsMember(const VtGuid& character) const;
  void RemoveMember(const VtGuid& character);
  virtual void UpdateCharName(const VtGuid& character, std::string_view name, bool unchecked);

  virtual int TourScore(bool withDownloads) const = 0;
  /// At most `count`, highest first.
  virtual std::vector<SongStatus> GetTopSongs(int count) const = 0;
  int Fans() const { return mFacts.fans; }
  int WorldFame() const { return mFacts.worldFame; }
  int StarRating() const { return mFacts.starRating; }
  Symbol StarRatingFormatted() const;
  int DifficultyRating() const { return mFacts.difficultyRating; }

 protected:
  /// What every kind of band keeps in the same way.
  struct Facts {
    String name;
    VtGuid guid;
    std::vector<DuviMember> roster;
    int fans = 0;
    int worldFame = 0;
    int starRating = 1;
    uint8_t difficultyRating = 0;
    String logoPatch;  ///< Empty for the default logo.
    int logoPos = 144;
    String motto;
    DateTime creationDate;
    Symbol hometown;
    OnlineID ownerID;
    String ownerName;
  };

  static const Facts& FactsOf(const DuviData& band) { return band.mFacts; }
  /// Called after each change of the facts.
  virtual void MarkChanged() = 0;

  Facts mFacts;
};
