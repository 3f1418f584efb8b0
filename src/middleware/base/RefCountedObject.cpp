#include "middleware/base/RefCountedObject.h"

namespace Dideze {

void RefCountedObject::ReleaseRef() const {
  if (mRefCount.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
  // A destructor may take and drop references, which must not destroy the object again.
  mRefCount.store(1, std::memory_order_relaxed);
  delete this;
}

}  // namespace Dideze
