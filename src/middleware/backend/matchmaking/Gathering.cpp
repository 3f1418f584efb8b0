#include "middleware/backend/matchmaking/Gathering.h"

namespace Dideze {

void Gathering::StreamIn(Message& message) const { AddValues(message, *this); }

void Gathering::StreamOut(Message& message) { ExtractValues(message, *this); }

void Gathering::Reset() {
  Gathering fresh;
  fresh.description = std::move(description);
  *this = fresh;
}

AnyGatheringAdapter& AnyGatheringAdapter::GetInstance() {
  static AnyGatheringAdapter sInstance;
  return sInstance;
}

uint32_t AnyGatheringAdapter::RegisterUse() {
  ScopedCS lock(mListLock);
  GatheringHolder::s_pAnyAdapter = this;
  return ++mUseCount;
}

uint32_t AnyGatheringAdapter::UnregisterUse() {
  ScopedCS lock(mListLock);
  if (--mUseCount == 0) {
    UnregisterAllPrototypes();
    GatheringHolder::s_pAnyAdapter = nullptr;
  }
  return mUseCount;
}

String AnyGatheringAdapter::GetTypeOf(const Gathering& gathering) const {
  return gathering.GetGatheringType();
}

std::unique_ptr<Gathering> AnyGatheringAdapter::CreateStandIn(const String& type) const {
  return CreateDynamic<DynamicGathering>(type);
}

}  // namespace Dideze
