#include "middleware/backend/data/Data.h"

namespace Dideze {

AnyDataAdapter& AnyDataAdapter::GetInstance() {
  static AnyDataAdapter sInstance;
  return sInstance;
}

std::unique_ptr<Data> AnyDataAdapter::CreateStandIn(const String& type) const {
  return CreateDynamic<DynamicData>(type);
}

}  // namespace Dideze
