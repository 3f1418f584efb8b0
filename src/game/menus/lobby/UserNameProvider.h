#pragma once

#include <vector>

#include "engine/ui/list/ListProvider.h"

class MatchmakingSlot;

/// The names of those who could take a slot of the lobby, lowest pad first, at the bottom of a list
/// of fixed length. The slot owns it.
class UserNameProvider : public ListProviderObject {
 public:
  explicit UserNameProvider(const MatchmakingSlot& slot) : mSlot(slot) {}

  int NumData() const override { return kNumRows; }
  void InitData(RndDir*) override { Reload(); }
  /// The slots are "name" and "pad".
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  void Reload();

 private:
  static constexpr int kNumRows = 7;

  struct UserName {
    String name;
    int pad = 0;
  };

  const MatchmakingSlot& mSlot;
  std::vector<UserName> mNames;
};
