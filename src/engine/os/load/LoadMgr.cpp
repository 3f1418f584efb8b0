#include "engine/os/load/LoadMgr.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/os/load/FileLoader.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataRestricted.h"
#include "platform/machine/Clock.h"

using platform::Clock;

LoadMgr* TheLoadMgr = nullptr;

namespace {

/// A turn is long enough to favour the front of the queue, but it ends, so that a loader that only
/// waits for one behind it cannot stall both.
constexpr int kPollsPerTurn = 64;
/// Ends a frame's work when all loaders only wait, or when the clock stands still.
constexpr int kRoundsPerFrame = 16;
constexpr int64_t kNoDeadline = std::numeric_limits<int64_t>::max();

DataNode OnSetCacheMode(DataArray* call) {
  if (DataMayReachSystem(call)) TheLoadMgr->SetCacheMode(call->Bool(1));
  return 0;
}

DataNode OnSetLoaderPeriod(DataArray* call) {
  if (!DataMayReachSystem(call)) return 0;
  return TheLoadMgr->SetLoaderPeriod(call->Float(1));
}

}  // namespace

void LoadMgr::Init() {
  TheLoadMgr = new LoadMgr;
  DataRegisterFuncs({{"set_cache_mode", OnSetCacheMode}, {"set_loader_period", OnSetLoaderPeriod}});
}

void LoadMgr::Terminate() { delete std::exchange(TheLoadMgr, nullptr); }

void LoadMgr::RegisterFactory(std::string_view extension, Factory factory) {
  mFactories[String(extension)] = factory;
}

std::unique_ptr<Loader> LoadMgr::AddLoader(const FilePath& path, LoaderPos pos) {
  if (path.Empty()) return nullptr;
  const auto factory = mFactories.find(ToLower(FileGetExt(path)));
  if (factory != mFactories.end()) return factory->second(path, pos);
  return std::make_unique<FileLoader>(path, pos);
}

Loader* LoadMgr::GetLoader(const FilePath& path) const {
  const auto [first, last] = mLoaders.equal_range(path);
  return first == last || path.Empty() ? nullptr : first->second;
}

void LoadMgr::Poll() {
  const auto period = static_cast<int64_t>(mPeriodMs * Clock::kNanosPerMilli);
  const int64_t deadline = Clock::Nanos() + period;
  for (int round = 0; round < kRoundsPerFrame && !mQueue.empty(); ++round) {
    GiveEachATurn(deadline);
    if (Clock::Nanos() >= deadline) break;
  }
}

void LoadMgr::PollUntilLoaded(Loader* loader) {
  const auto entry = std::find_if(mQueue.begin(), mQueue.end(),
                                  [&](const Entry& queued) { return queued.loader == loader; });
  if (entry == mQueue.end() || loader->IsLoaded()) return;
  if (entry->busy) {
    Warn("%s waits for itself to load", loader->Path().Str());
    return;
  }
  const Ticket ticket = entry->ticket;
  GiveTurn(ticket, kNoDeadline);
  while (FindPending(ticket)) GiveEachATurn(kNoDeadline);
}

bool LoadMgr::IsIdle() const {
  return std::all_of(mQueue.begin(), mQueue.end(),
                     [](const Entry& entry) { return entry.loader->IsLoaded(); });
}

float LoadMgr::SetLoaderPeriod(float ms) {
  constexpr float kMaxPeriodMs = 60'000;
  return std::exchange(mPeriodMs, ms > 0 ? std::min(ms, kMaxPeriodMs) : 0);
}

void LoadMgr::SetEditMode(bool on) {
  mEditMode = on;
  DataVariable("edit_mode") = on;
}

void LoadMgr::Register(Loader& loader) {
  const auto isUrgent = [](const Entry& entry) { return entry.loader->Pos() <= kLoadBack; };
  auto place = mQueue.end();
  if (loader.Pos() == kLoadFront) {
    place = mQueue.begin();
  } else if (loader.Pos() != kLoadStayBack) {
    place = std::find_if(mQueue.rbegin(), mQueue.rend(), isUrgent).base();
  }
  mQueue.insert(place, {.ticket = ++mLastTicket, .loader = &loader});
  mLoaders.emplace(loader.Path(), &loader);
}

void LoadMgr::Unregister(Loader& loader) {
  std::erase_if(mQueue, [&](const Entry& entry) { return entry.loader == &loader; });
  const auto [first, last] = mLoaders.equal_range(loader.Path());
  const auto found =
      std::find_if(first, last, [&](const auto& entry) { return entry.second == &loader; });
  if (found != last) mLoaders.erase(found);
}

/// Null for a loader that is gone or has finished; the latter leaves the queue here.
LoadMgr::Entry* LoadMgr::FindPending(Ticket ticket) {
  const auto entry = std::find_if(mQueue.begin(), mQueue.end(),
                                  [&](const Entry& queued) { return queued.ticket == ticket; });
  if (entry == mQueue.end()) return nullptr;
  if (!entry->loader->IsLoaded()) return &*entry;
  mQueue.erase(entry);
  return nullptr;
}

void LoadMgr::GiveTurn(Ticket ticket, int64_t deadline) {
  const auto holdsBack = [](const Entry& other) {
    return other.loader->Pos() == kLoadFrontStayBack && !other.busy && !other.loader->IsLoaded();
  };
  Entry* entry = FindPending(ticket);
  if (!entry || entry->busy) return;
  for (int poll = 0; entry && poll < kPollsPerTurn; ++poll) {
    if (entry->loader->Pos() == kLoadStayBack && std::ranges::any_of(mQueue, holdsBack)) break;
    entry->busy = true;
    entry->loader->PollLoading();
    entry = FindPending(ticket);
    if (entry) entry->busy = false;
    if (Clock::Nanos() >= deadline) break;
  }
}

void LoadMgr::GiveEachATurn(int64_t deadline) {
  for (const Entry& entry : std::vector(mQueue)) {
    GiveTurn(entry.ticket, deadline);
    if (Clock::Nanos() >= deadline) break;
  }
}
