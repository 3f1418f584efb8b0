#include "support/chart/ChartBuilder.h"

#include "engine/system/MakeString.h"

namespace {

std::string BigEndian(size_t value, int bytes) {
  std::string text;
  while (bytes-- > 0) text += static_cast<char>(value >> 8 * bytes);
  return text;
}

std::string VarLen(size_t value) {
  std::string text(1, static_cast<char>(value & 0x7F));
  while (value >>= 7) text.insert(0, 1, static_cast<char>(value | 0x80));
  return text;
}

}  // namespace

ChartTrack::ChartTrack(std::string_view name) { Meta(0, 3, name); }

ChartTrack& ChartTrack::Note(int tick, int note, int length) {
  return Raw(tick, BigEndian(0x900064 | note << 8, 3))
      .Raw(tick + length, BigEndian(0x800000 | note << 8, 3));
}

ChartTrack& ChartTrack::Gem(int tick, std::initializer_list<int> lanes, int length,
                            int difficulty) {
  for (const int lane : lanes) Note(tick, 60 + 12 * difficulty + lane, length);
  return *this;
}

ChartTrack& ChartTrack::Fill(int tick, int length) {
  for (int note = 120; note < 125; ++note) Note(tick, note, length);
  return *this;
}

ChartTrack& ChartTrack::Sing(int tick, int pitch, int length, std::string_view syllable) {
  return Meta(tick, 5, syllable).Note(tick, pitch, length);
}

ChartTrack& ChartTrack::Tempo(int tick, int beatsPerMinute) {
  return Meta(tick, 0x51, BigEndian(60'000'000 / beatsPerMinute, 3));
}

ChartTrack& ChartTrack::Meta(int tick, int type, std::string_view data) {
  return Raw(tick, BigEndian(0xFF00 | type, 2) + VarLen(data.size()) + std::string(data));
}

ChartTrack& ChartTrack::Raw(int tick, std::string_view bytes) {
  mEvents.emplace(tick, bytes);
  return *this;
}

std::string ChartTrack::Chunk() const {
  std::string data;
  int last = 0;
  for (const auto& [tick, bytes] : mEvents) {
    data += VarLen(tick - last) + bytes;
    last = tick;
  }
  data += BigEndian(0x00FF2F00, 4);
  return "MTrk" + BigEndian(data.size(), 4) + data;
}

std::string ChartBuilder::File(int ticksPerQuarter) const {
  std::string file = "MThd" + BigEndian(6, 4) + BigEndian(1, 2) + BigEndian(mTracks.size(), 2) +
                     BigEndian(ticksPerQuarter, 2);
  for (const ChartTrack& track : mTracks) file += track.Chunk();
  return file;
}

std::string ChartBuilder::Config(std::string_view overrides) {
  const auto include = [](const char* file) {
    return MakeString("\n#include %s/config/%s\n", DUVI_DATA_DIR, file);
  };
  return include("joypad_names.dta") + include("track_names.dta") + "(beatmatcher " +
         std::string(overrides) + include("beatmatcher.dta") + ")(objects" +
         include("objects/beatmatch.dta") + ")";
}
