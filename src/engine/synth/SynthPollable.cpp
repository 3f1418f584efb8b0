#include "engine/synth/SynthPollable.h"

#include <algorithm>

constinit std::vector<SynthPollable*> SynthPollable::sPollables;
constinit int SynthPollable::sWalks = 0;

SynthPollable::Walk::Walk() { ++sWalks; }

SynthPollable::Walk::~Walk() {
  if (--sWalks == 0) std::erase(sPollables, nullptr);
}

void SynthPollable::StartPolling() {
  if (mPolling) return;
  mPolling = true;
  sPollables.push_back(this);
}

void SynthPollable::CancelPolling() {
  if (!mPolling) return;
  mPolling = false;
  const Walk walk;
  *std::find(sPollables.begin(), sPollables.end(), this) = nullptr;
}

void SynthPollable::PollAll() {
  ForEach<SynthPollable>([](SynthPollable& pollable) { pollable.SynthPoll(); });
}
