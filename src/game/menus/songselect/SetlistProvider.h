#pragma once

#include "engine/ui/list/ListProvider.h"

/// Lists the current performer's set, open slots included. The song list owns it.
class SetlistProvider : public ListProviderObject {
 public:
  int NumData() const override;
  Symbol DataSymbol(int data) const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
};
