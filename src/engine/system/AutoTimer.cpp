#include "engine/system/AutoTimer.h"

#include <algorithm>

#include "engine/system/Debug.h"
#include "engine/system/Options.h"
#include "engine/system/data/DataArray.h"

constinit std::vector<BudgetTimer> AutoTimer::sTimers;

AutoTimer::AutoTimer(Timer* timer) : mTimer(timer) {
  if (mTimer) mTimer->Start();
}

AutoTimer::~AutoTimer() {
  if (mTimer) mTimer->Stop();
}

void AutoTimer::Init(const DataArray* config) {
  for (int i = 1; config && i < config->Size(); ++i) {
    const DataArray* entry = config->Array(i);
    BudgetTimer& timer = sTimers.emplace_back();
    timer.name = entry->Sym(0);
    entry->FindData("budget", timer.budgetMs, false);
    entry->FindData("drawn", timer.drawn, false);
  }
}

void AutoTimer::Terminate() { sTimers.clear(); }

void AutoTimer::ResetTimers() {
  for (BudgetTimer& timer : sTimers) timer.Reset();
}

BudgetTimer* AutoTimer::GetTimer(Symbol name) {
  const auto found = std::ranges::find(sTimers, name, &BudgetTimer::name);
  return found == sTimers.end() ? nullptr : &*found;
}

void Profiler::Stop() {
  if (!mTimer.Running()) return;
  mTimer.Stop();
  if (OptionBool("profile", false)) Log("%s: %.1f ms\n", mName, mTimer.Ms());
}
