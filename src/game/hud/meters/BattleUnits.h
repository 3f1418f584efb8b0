#pragma once

/// The result of a battle for stars is a whole number of hundredths.
inline constexpr float kBattleUnitsPerStar = 100;
