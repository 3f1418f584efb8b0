#pragma once

#include <optional>
#include <vector>

#include "engine/ui/list/ListProvider.h"

class DuviUser;

/// Lists the users who could own a new character or a new band. With nobody to list it has one row
/// that says so. The user manager owns it; scripts know it as "user_provider".
class DuviUserProvider : public ListProviderObject {
 public:
  enum DuviUserProviderState : int { kCharacters, kBands };

  DuviUserProvider();

  /// Takes effect at the next InitData.
  void SetState(DuviUserProviderState state) { mState = state; }
  /// Null for a row without a user.
  DuviUser* GetUser(int row) const;
  /// 0 when no row is active.
  int GetFirstActive() const;

  void InitData(RndDir*) override;
  int NumData() const override;
  bool IsActive(int data) const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  struct Allowance {
    int used = 0;
    int limit = 0;
  };

  std::optional<Allowance> AllowanceOf(const DuviUser* user) const;

  DuviUserProviderState mState = kCharacters;
  std::vector<DuviUser*> mUsers;
};
