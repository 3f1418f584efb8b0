#include "game/hud/gauges/Gauge.h"

RndDir* Gauge::Holder() const { return IsProxy() ? dynamic_cast<RndDir*>(Dir()) : nullptr; }

void Gauge::ListenToHolder(Symbol event) {
  if (RndDir* holder = Holder()) holder->AddSink(this, event);
}

void Gauge::StopListeningToHolder() {
  if (RndDir* holder = Holder()) holder->RemoveSink(this);
}
