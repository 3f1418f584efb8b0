#include "engine/ui/list/ListProvider.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/system/Locale.h"

ListProvider* ListProvider::Provider(int, int, Symbol) const { return nullptr; }

void ListProvider::Custom(int, int, Symbol, Vtn::Object*) const {}

Symbol ListProvider::DataSymbol(int) const { return {}; }

int ListProvider::DataIndex(Symbol symbol) const {
  for (int data = 0; data < NumData(); ++data) {
    if (DataSymbol(data) == symbol) return data;
  }
  return -1;
}

Symbol ListProvider::State(int, int, Symbol componentState) const { return componentState; }

float ListProvider::GapSize(int, int, int) const { return 0; }

void ListProvider::GetColor(Vtn::Color& color, int, int, Symbol slot, Symbol componentState,
                            Symbol rowState, DataArray* def) const {
  static const Symbol kColors("colors");
  if (const DataArray* colors = def->FindArray(slot)->FindArray(kColors, false)) {
    colors->FindArray(rowState)->FindData(componentState, color);
  }
}

DataProvider::DataProvider(DataArray* array, int first)
    : mArray(array), mFirst(std::max(first, 0)) {}

int DataProvider::NumData() const { return std::max(mArray->Size() - mFirst, 0); }

String DataProvider::Text(int, int data, Symbol) const { return Localize(DataSymbol(data)); }

Symbol DataProvider::DataSymbol(int data) const {
  const int index = mFirst + data;
  return mArray->Type(index) == kDataArray ? mArray->Array(index)->ForceSym(0)
                                           : mArray->ForceSym(index);
}

bool DataProvider::IsActive(int data) const {
  return std::ranges::find(mDisabled, DataSymbol(data)) == mDisabled.end();
}
