#pragma once

// The lists from which bands are renamed, deleted and left. A row that is not there changes nothing
// and gives an empty answer. After a change from elsewhere, a list must be given "init" again.

#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/band/tour/DuviData.h"

class Profile;
class TourCharLocal;

/// Bands in the order of their names.
class SortedDuviProvider : public ListProviderObject {
 public:
  int NumData() const override { return static_cast<int>(mBands.size()); }
  String Text(int, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  DuviData* GetDuviData(int row) const;
  String GetDuviName(int row) const;

 protected:
  void SetBands(std::vector<DuviData*> bands);

  std::vector<ObjPtr<DuviData>> mBands;
};

/// All the bands of a profile: "duvi_data_provider".
class DuviDataProvider : public SortedDuviProvider {
 public:
  DuviDataProvider();

  DataNode Handle(DataArray* msg, bool warn) override;

  void Init(int user);
  bool IsDuviRemote(int row) const;
  /// A copy of somebody else's band keeps its name.
  void SetDuviName(int row, std::string_view name) const;
  /// Of somebody else's band, the profile's characters only take their leave.
  void DeleteDuvi(int row);

 private:
  void GatherBands();

  ObjPtr<Profile> mProfile{this};
};

/// The members of a band: "char_remove_provider".
class CharRemoveProvider : public ListProviderObject {
 public:
  CharRemoveProvider();

  DataNode Handle(DataArray* msg, bool warn) override;
  int NumData() const override { return static_cast<int>(mMembers.size()); }
  String Text(int, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  void Init(Profile*, DuviData* band);
  void RemoveCharacter(int row);

 private:
  void GatherMembers();

  ObjPtr<DuviData> mBand{this};  ///< A copy goes with the last of the profile's members.
  std::vector<DuviMember> mMembers;
};

/// The bands that a character plays in: "duvi_quit_provider".
class DuviQuitProvider : public SortedDuviProvider {
 public:
  DuviQuitProvider();

  DataNode Handle(DataArray* msg, bool warn) override;

  void Init(Profile* profile, TourCharLocal* character);
  void Quit(int row);

 private:
  VtGuid mCharacter;
};

/// The front end's root panel owns them.
struct DuviManagementLists {
  DuviDataProvider bands;
  CharRemoveProvider members;
  DuviQuitProvider bandsOfCharacter;
};
