#pragma once

#include <cstdint>
#include <string_view>

namespace Dideze {

/// Numbers the names of remote methods and actions, for all classes together. Stations agree on the
/// numbers because they load the same classes in the same order.
class MethodIDGenerator {
 public:
  /// A name that is known keeps its id.
  static uint16_t AssignID(std::string_view name);
  /// 0, which no method has, for an unknown name.
  static uint16_t GetID(std::string_view name);
  static void CleanupMethodIDTable();
};

}  // namespace Dideze
