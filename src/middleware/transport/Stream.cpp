#include "middleware/transport/Stream.h"

#include <array>

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {
namespace {

/// One entry for every type that a virtual port can name.
constinit std::array<StreamSettings, 16> s_oStreamSettings;

}  // namespace

Stream::Stream(Type type) : mType(type) {
  if (!IsValidStreamType(type)) {
    _QLOG(EventLog::Fatal, "Invalid stream type provided to Stream::Stream, oStreamType=%u",
          static_cast<uint32_t>(type));
  }
}

StreamSettings* Stream::GetSettings(Type type) {
  if (!IsValidStreamType(type)) {
    _QLOG(EventLog::Fatal, "Invalid stream type provided to Stream::Stream.");
  }
  return &s_oStreamSettings[static_cast<size_t>(type) % s_oStreamSettings.size()];
}

}  // namespace Dideze
