#pragma once

#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"

class Profile;
class TourCharLocal;

/// A profile's characters in the order of their names, for renaming and deleting them. The front
/// end's root panel owns it, and scripts know it as "char_data_provider". A row that is not there
/// changes nothing and gives an empty answer.
class CharDataProvider : public ListProviderObject {
 public:
  CharDataProvider();
  ~CharDataProvider() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return NumCharacters(); }
  String Text(int, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  /// Needed again after a change from elsewhere.
  void Init(int user);
  int NumCharacters() const { return static_cast<int>(mCharacters.size()); }
  TourCharLocal* GetTourChar(int pos) const;
  String GetCharacterName(int pos) const;
  /// The character moves to its new place in the order.
  void SetCharacterName(int pos, std::string_view name);
  void DeleteCharacter(int pos);

 private:
  void GatherCharacters();

  ObjPtr<Profile> mProfile{this};
  std::vector<std::shared_ptr<TourCharLocal>> mCharacters;
};

extern CharDataProvider* TheCharDataProvider;
