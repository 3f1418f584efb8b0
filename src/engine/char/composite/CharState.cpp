#include "engine/char/composite/CharState.h"

#include <algorithm>
#include <span>

#include "engine/system/MakeString.h"

namespace {

struct NamedBits {
  uint32_t bits = 0;
  const char* name = nullptr;
};

constexpr NamedBits kAttitudes[] = {{kCharRocker, "rocker"},
                                    {kCharDramatic, "dramatic"},
                                    {kCharBanger, "banger"},
                                    {kCharSpazz, "spazz"}};

constexpr NamedBits kTempos[] = {
    {kCharSlow, "slow"}, {kCharMedium, "medium"}, {kCharFast, "fast"}, {kCharTempoMask, "all"}};

constexpr NamedBits kTokens[] = {
    {kCharIdleRealtime, "IR|"}, {kCharIdle, "I|"},          {kCharIdleIntense, "IX|"},
    {kCharPlayMellow, "PM|"},   {kCharPlayNormal, "P|"},    {kCharPlayIntense, "PX|"},
    {kCharPlaySolo, "S|"},      {kCharRocker, "ROCK|"},     {kCharDramatic, "DRAM|"},
    {kCharBanger, "BANG|"},     {kCharSpazz, "SPAZ|"},      {kCharSlow, "SLOW|"},
    {kCharMedium, "MED|"},      {kCharFast, "FAST|"},       {kCharGuitar, "GUITAR|"},
    {kCharBass, "BASS|"},       {kCharH2hLeft, "H2HLEFT|"}, {kCharH2hRight, "H2HRIGHT|"},
    {kCharCoop, "USEINCOOP|"}};

const char* NameOf(std::span<const NamedBits> table, uint32_t bits) {
  const auto found = std::ranges::find(table, bits, &NamedBits::bits);
  return found == table.end() ? "" : found->name;
}

}  // namespace

const char* AttitudeString(uint32_t attitude) { return NameOf(kAttitudes, attitude); }

const char* TempoString(uint32_t tempo) { return NameOf(kTempos, tempo); }

String FlagString(uint32_t flags) {
  String text;
  for (const auto& [bit, token] : kTokens) {
    if (flags & bit) text += token;
    flags &= ~bit;
  }
  if (flags != 0 || text.empty()) return text + MakeString("0x%x", flags);
  text.pop_back();
  return text;
}
