#pragma once

#include <string_view>

#include "engine/system/String.h"

class BinStream;

/// Who a user is online. Two are the same when their names are.
class OnlineID {
 public:
  const String& GetName() const { return mName; }
  void SetName(std::string_view name) {
    mName = name;
    mPresent = true;
  }
  bool IsPresent() const { return mPresent; }

  bool operator==(const OnlineID& other) const { return mName == other.mName; }

  // It takes no bytes in a stream: that one was read only shows that its user has one.
  friend BinStream& operator<<(BinStream& out, const OnlineID&) { return out; }
  friend BinStream& operator>>(BinStream& in, OnlineID& id) {
    id.mPresent = true;
    return in;
  }

 private:
  String mName;
  bool mPresent = false;
};
