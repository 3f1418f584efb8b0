#pragma once

// The lists with which a band's stand-ins are chosen. The band's profile panel owns them.

#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/system/VtGuid.h"
#include "engine/ui/list/ListProvider.h"

class Profile;
class TourDuviLocal;

/// The stand-in for each part, in the order of the stage. One that will not get to play is greyed.
class StandInProvider : public ListProviderObject {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return static_cast<int>(mRows.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  Symbol State(int showing, int data, Symbol componentState) const override;

  void InitFromDuvi(const TourDuviLocal* band);
  TrackType GetTrackType(int row) const;

 private:
  struct StandIn {
    TrackType track = kTrackNone;
    String text;
    bool active = false;
  };

  static StandIn MakeRow(const TourDuviLocal& band, TrackType track);

  std::vector<StandIn> mRows;
};

/// Who can stand in for one part: nobody, or a profile's character that stands in for no other.
class StandInCharProvider : public ListProviderObject {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return static_cast<int>(mRows.size()); }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  bool IsActive(int data) const override { return !mRows[data].header; }

  /// Returns the row of the band's present choice.
  int InitFromDuvi(const TourDuviLocal* band, TrackType track);
  void SetStandIn(TourDuviLocal* band, TrackType track, int row) const;

 private:
  struct Entry {
    bool header = false;
    VtGuid guid;
    String text;
  };

  void AddCharacters(const Profile& profile, const TourDuviLocal& band, TrackType track);

  std::vector<Entry> mRows;
};
