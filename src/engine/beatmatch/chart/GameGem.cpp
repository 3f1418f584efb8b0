#include "engine/beatmatch/chart/GameGem.h"

#include "engine/math/Scalar.h"
#include "engine/math/TempoMap.h"

GameGem::GameGem(const MultiGemInfo& info)
    : ms(info.ms),
      tick(info.tick),
      durationMs(static_cast<uint16_t>(TruncateToInt(info.durationMs))),
      durationTicks(static_cast<uint16_t>(info.durationTicks)),
      slots(static_cast<uint8_t>(info.slots)),
      noStrum(info.strumMode == kStrumForceOff),
      ignoreDuration(info.ignoreDuration),
      players(static_cast<uint8_t>(info.players)) {}

void GameGem::RecalculateTimes(const TempoMap* tempoMap) {
  ms = tempoMap->TickToTime(tick);
  durationMs =
      static_cast<uint16_t>(TruncateToInt(tempoMap->TickToTime(tick + durationTicks) - ms));
}

void GameGem::CopyGem(const GameGem* source, int tickOffset) {
  tick = source->tick + tickOffset;
  durationTicks = source->durationTicks;
  noStrum = source->noStrum;
  ignoreDuration = source->ignoreDuration;
  slots = source->slots;
}
