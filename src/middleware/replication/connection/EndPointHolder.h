#pragma once

#include <utility>

#include "middleware/transport/EndPoint.h"

namespace Dideze {

/// Holds an end point open, or none. It must not outlive the end point's stream.
class EndPointHolder {
 public:
  EndPointHolder() = default;
  explicit EndPointHolder(EndPoint* endPoint) : mEndPoint(endPoint) {
    if (mEndPoint) mEndPoint->Open();
  }
  EndPointHolder(EndPointHolder&& other) noexcept : mEndPoint(other.Detach()) {}
  EndPointHolder& operator=(EndPointHolder other) noexcept {
    std::swap(mEndPoint, other.mEndPoint);
    return *this;
  }
  ~EndPointHolder() {
    if (mEndPoint) mEndPoint->Close();
  }

  /// Lets go of the end point, and gives the place where a call leaves one that it has opened.
  EndPoint** Receive() {
    Reset();
    return &mEndPoint;
  }
  /// Leaves the closing to the caller.
  EndPoint* Detach() { return std::exchange(mEndPoint, nullptr); }
  void Reset() { *this = {}; }

  EndPoint* Get() const { return mEndPoint; }
  EndPoint* operator->() const { return mEndPoint; }
  explicit operator bool() const { return mEndPoint != nullptr; }
  bool IsConnected() const { return mEndPoint && mEndPoint->IsConnected(); }

 private:
  EndPoint* mEndPoint = nullptr;
};

}  // namespace Dideze
