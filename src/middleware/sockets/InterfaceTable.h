#pragma once

#include <cstdint>
#include <vector>

namespace Dideze {

/// One network interface of this machine. Addresses are in host order.
struct InterfaceInfo {
  static constexpr uint32_t kLoopbackFlag = 4;

  uint32_t address = 0;
  uint32_t broadcastAddress = 0;
  uint32_t mask = 0;
  uint32_t flags = 0;
};

/// This machine's interfaces as they were at the last Query.
class InterfaceTable {
 public:
  /// A failure leaves the table empty.
  bool Query();

  size_t GetNbInterface() const { return mInterfaces.size(); }
  const InterfaceInfo& operator[](size_t index) const { return mInterfaces[index]; }
  auto begin() const { return mInterfaces.begin(); }
  auto end() const { return mInterfaces.end(); }

 private:
  std::vector<InterfaceInfo> mInterfaces;
};

}  // namespace Dideze
