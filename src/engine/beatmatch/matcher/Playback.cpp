#include "engine/beatmatch/matcher/Playback.h"

#include <cmath>

#include "engine/beatmatch/matcher/BeatMatchControllerSink.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataRestricted.h"

BeatMatchOutput* TheBeatMatchOutput = nullptr;
Playback* TheBeatMatchPlayback = nullptr;

namespace {

enum Field : int { kPlayer, kTime, kCommand, kFirstArg, kSecondArg };

}  // namespace

void BeatMatchOutput::Write(int player, float ms, std::string_view command) {
  mFile.Print(MakeString("(%2d%10.1f %s)\n", player, ms, command));
}

bool Playback::LoadFile(const String& path) {
  mNextLine = 0;
  mLines = DataReadFile(path, true, DataOrigin::kOutside);
  if (mLines && !DataIsPlain(mLines)) {
    Warn("%s is not a log of a performance", path);
    mLines = nullptr;
  }
  return IsLoaded();
}

void Playback::RemoveSink(const BeatMatchControllerSink* sink) {
  std::erase_if(mSinks, [sink](const auto& entry) { return entry.second == sink; });
}

// Input is stamped with the time of the poll before it, so a line is due in the poll after the one
// that it is nearest to.
void Playback::Poll(float ms) {
  if (!mLines) return;
  const float last = std::exchange(mLastPollMs, ms);
  while (mNextLine < mLines->Size()) {
    const float time = TimeOf(mNextLine);
    if (time > last && !(last < ms && time - last < std::abs(time - ms))) break;
    DoCommand(mLines->Node(mNextLine++).LiteralArray());
  }
}

void Playback::Jump(float ms) {
  mNextLine = 0;
  mLastPollMs = ms;
  if (!mLines || ms <= 0) return;
  while (mNextLine < mLines->Size() && TimeOf(mNextLine) <= ms) ++mNextLine;
  if (mNextLine > 0 && mNextLine < mLines->Size()) --mNextLine;
}

float Playback::TimeOf(int index) const {
  for (; index >= 0; --index) {
    const DataArray* line = mLines->Node(index).LiteralArray();
    if (line && line->Size() > kTime && line->Type(kTime) == kDataFloat) return line->Float(kTime);
  }
  return 0;
}

void Playback::DoCommand(const DataArray* line) {
  if (!line || line->Size() <= kFirstArg) return;
  const auto entry = mSinks.find(line->Int(kPlayer));
  if (entry == mSinks.end()) return;
  BeatMatchControllerSink& sink = *entry->second;

  const Symbol command = line->Sym(kCommand);
  if (command == "SWING") sink.Swing(line->Int(kFirstArg), line->Bool(kSecondArg), true, false);
  if (command == "UP") sink.FretButtonUp(line->Int(kFirstArg));
  if (command == "DOWN") sink.FretButtonDown(line->Int(kFirstArg));
  if (command == "TRACK") sink.SetTrack(line->Int(kFirstArg));
  if (command == "HOPO") sink.NonStrumSwing(line->Int(kFirstArg), line->Bool(kSecondArg));
  if (command == "FLIP") sink.MercurySwitch(line->Float(kFirstArg));
  if (command == "FFLIP") sink.ForceMercurySwitch(line->Bool(kFirstArg));
}
