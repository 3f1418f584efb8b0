#include <algorithm>

#include "game/menus/songselect/SongOfferProvider.h"

namespace {

constexpr char kShortcutScript[] = "browser_shortcut";

}  // namespace

Symbol SongOfferProvider::PosToShortcut(int row) const {
  row = std::max(row, 0);
  while (row < NumData() && !Row(row).offer) ++row;
  if (!Row(row).offer) return {};
  StoreSort& sort = CurrentSort();
  return sort.RunForSymbol(sort.HasScript(kShortcutScript) ? kShortcutScript : "browser_group",
                           *Row(row).offer);
}

Symbol SongOfferProvider::GetCurrentShortcut(int row) const {
  row = std::max(row, 0);
  while (row < NumData() && !(Row(row).offer && IsActive(row))) ++row;
  return PosToShortcut(row);
}

int SongOfferProvider::ShortcutToPos(Symbol shortcut) const {
  if (!CurrentSort().HasScript(kShortcutScript)) return FindHeader(shortcut);
  for (int row = 0; row < NumData(); ++row) {
    if (Row(row).type != kFunction && PosToShortcut(row) == shortcut) return row;
  }
  return -1;
}

int SongOfferProvider::PosToSelectablePos(int row) const {
  const int start = row < NumData() ? std::max(row, 0) : 0;
  for (int step = 0; step < NumData(); ++step) {
    const int candidate = (start + step) % NumData();
    if (IsActive(candidate)) return candidate;
  }
  return -1;
}

int SongOfferProvider::GetNextHeader(int row) const {
  if (Row(row).type == kNone) return row;
  const Symbol current = GetCurrentShortcut(row);
  for (int step = 1; step < NumData(); ++step) {
    const int next = (row + step) % NumData();
    if (Row(next).type == kHeader && PosToShortcut(next) != current) {
      return PosToSelectablePos(next);
    }
  }
  return row;
}

int SongOfferProvider::GetPreviousHeader(int row) const {
  if (Row(row).type == kNone) return row;
  const Symbol current = GetCurrentShortcut(row);
  for (int step = 1; step < NumData(); ++step) {
    const int previous = (row + NumData() - step) % NumData();
    if (!Row(previous).offer || !IsActive(previous)) continue;
    const Symbol shortcut = PosToShortcut(previous);
    if (shortcut != current) return ShortcutToSelectablePos(shortcut);
  }
  return row;
}

bool SongOfferProvider::AllowActiveShortcut(Symbol shortcut) const {
  int row = ShortcutToPos(shortcut);
  for (; Row(row).type != kNone && PosToShortcut(row) == shortcut; ++row) {
    if (!Row(row).IsHeading() && IsActive(row)) return true;
  }
  return false;
}

std::vector<Symbol> SongOfferProvider::GetRepresentedShortcuts() const {
  std::vector<Symbol> shortcuts;
  for (int row = 0; row < NumData(); ++row) {
    if (!Row(row).offer) continue;
    const Symbol shortcut = PosToShortcut(row);
    if (std::ranges::count(shortcuts, shortcut) == 0) shortcuts.push_back(shortcut);
  }
  return shortcuts;
}
