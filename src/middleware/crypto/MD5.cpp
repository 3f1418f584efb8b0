#include "middleware/crypto/MD5.h"

#include <utility>

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

MD5& MD5::update(std::span<const uint8_t> data) {
  if (mFinalized) {
    _QLOG(EventLog::Error, "MD5::update:  Can't update a finalized digest!");
  } else if (!data.empty()) {
    MD5Update(&mContext, data.data(), data.size());
  }
  return *this;
}

MD5::Digest MD5::finalize() {
  if (!std::exchange(mFinalized, true)) MD5Final(mDigest.data(), &mContext);
  return mDigest;
}

}  // namespace Dideze
