#include "engine/synth/stream/StreamReader.h"

#include "engine/system/Debug.h"

void StreamReader::SetFailed(std::string_view why) {
  if (!mFailed) Warn("Can't play audio stream: %s", why);
  mFailed = true;
}
