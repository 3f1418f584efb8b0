#include "engine/synth/mic/usbmic/Descriptors.h"

#include <algorithm>
#include <vector>

#include "engine/synth/mic/usbmic/UsbMic.h"

namespace usbmic {
namespace {

enum Type { kInterface = 0x04, kEndpoint = 0x05, kClassInterface = 0x24 };
enum Subclass { kAudioControl = 1, kAudioStreaming = 2 };
enum ControlSubtype {
  kHeader = 1,
  kInputTerminal,
  kOutputTerminal,
  kMixerUnit,
  kSelectorUnit,
  kFeatureUnit,
  kProcessingUnit,
  kExtensionUnit,
};
enum StreamingSubtype { kGeneral = 1, kFormatType };

constexpr int kAudioClass = 1;
constexpr int kStreamingTerminal = 0x0101;
constexpr int kPcm = 1;

struct Descriptor {
  int Field(size_t offset, size_t size = 1) const { return ReadField(bytes, offset, size); }
  int GetType() const { return Field(1); }
  /// 0 for a descriptor that does not belong to the audio class.
  int Subtype() const { return GetType() == kClassInterface ? Field(2) : 0; }
  int UnitId() const { return Field(3); }

  std::span<const uint8_t> bytes;
};

using Descriptors = std::span<const Descriptor>;

/// Empty when a length cannot be right.
std::vector<Descriptor> Split(std::span<const uint8_t> bytes) {
  std::vector<Descriptor> descriptors;
  for (; !bytes.empty(); bytes = bytes.subspan(bytes[0])) {
    if (bytes[0] < 2 || bytes[0] > bytes.size()) return {};
    descriptors.push_back({bytes.first(bytes[0])});
  }
  return descriptors;
}

template <class Test>
const Descriptor* Find(Descriptors descriptors, Test test) {
  const auto found = std::ranges::find_if(descriptors, test);
  return found == descriptors.end() ? nullptr : &*found;
}

const Descriptor* FindSubtype(Descriptors descriptors, int subtype) {
  return Find(descriptors, [subtype](const Descriptor& d) { return d.Subtype() == subtype; });
}

/// The units and terminals, which the control interface's header bounds.
Descriptors ControlArea(Descriptors body) {
  const Descriptor* header = FindSubtype(body, kHeader);
  if (!header) return {};
  const Descriptor* end = std::find_if(header, body.data() + body.size(), [&](const Descriptor& d) {
    return d.bytes.data() - header->bytes.data() >= header->Field(5, 2);
  });
  return {header, end};
}

/// The id of what feeds a unit; nothing for what cannot be inside a chain.
std::optional<int> SourceOf(const Descriptor& unit) {
  switch (unit.Subtype()) {
    case kFeatureUnit:
      return unit.Field(4);
    case kMixerUnit:
    case kSelectorUnit:
      return unit.Field(5);
    case kProcessingUnit:
    case kExtensionUnit:
      return unit.Field(7);
    default:
      return std::nullopt;
  }
}

/// The first channel's controls are preferred to the master's.
void DecodeFeatureUnit(const Descriptor& unit, Layout& layout) {
  constexpr int kHasMute = 1;
  constexpr int kHasVolume = 2;
  layout.featureUnit = unit.UnitId();
  layout.volumeChannel = layout.muteChannel = std::nullopt;
  for (const int channel : {0, 1}) {
    const int controls = unit.Field(6 + channel * unit.Field(5));
    if (controls & kHasMute) layout.muteChannel = channel;
    if (controls & kHasVolume) layout.volumeChannel = channel;
  }
}

/// Follows the signal back from the streaming terminal to an input.
bool DecodeControl(Descriptors body, Layout& layout) {
  const Descriptors area = ControlArea(body);
  const Descriptor* output = Find(area, [](const Descriptor& d) {
    return d.Subtype() == kOutputTerminal && d.Field(4, 2) == kStreamingTerminal;
  });
  if (!output) return false;
  layout.outputTerminal = output->UnitId();

  // A chain with more links than there are units is a loop.
  std::optional<int> id = output->Field(7);
  for (size_t links = 0; id && links < area.size(); ++links) {
    const Descriptor* unit = Find(area, [id](const Descriptor& d) {
      return d.Subtype() >= kInputTerminal && d.Subtype() <= kExtensionUnit && d.UnitId() == id;
    });
    if (!unit) return false;
    if (unit->Subtype() == kInputTerminal) return true;
    if (unit->Subtype() == kFeatureUnit) DecodeFeatureUnit(*unit, layout);
    id = SourceOf(*unit);
  }
  return false;
}

bool OffersRate(const Descriptor& format, int rate) {
  const auto listed = [&format](int i) { return format.Field(8 + 3 * i, 3); };
  const int count = format.Field(7);
  if (count == 0) return listed(0) <= rate && rate <= listed(1);
  for (int i = 0; i < count; ++i) {
    if (listed(i) == rate) return true;
  }
  return false;
}

bool IsStandardFormat(const Descriptor& format) {
  constexpr int kFormatTypeI = 1;
  return format.Field(3) == kFormatTypeI && format.Field(4) == standardMic.channels &&
         format.Field(5) == sizeof(int16_t) && format.Field(6) == standardMic.bitsPerSample &&
         std::ranges::all_of(standardMic.sampleRates,
                             [&format](int rate) { return OffersRate(format, rate); });
}

bool IsIsochronousInput(const Descriptor& d) {
  return d.GetType() == kEndpoint && (d.Field(2) & 0x80) && (d.Field(3) & 0x03) == 1;
}

bool DecodeStreaming(const Descriptor& interface, Descriptors body, Layout& layout) {
  const Descriptor* general = FindSubtype(body, kGeneral);
  const Descriptor* format = FindSubtype(body, kFormatType);
  const Descriptor* endpoint = Find(body, IsIsochronousInput);
  if (!general || general->Field(3) != layout.outputTerminal || general->Field(5, 2) != kPcm ||
      !format || !IsStandardFormat(*format) || !endpoint) {
    return false;
  }
  layout.streamInterface = interface.Field(2);
  layout.alternateSetting = interface.Field(3);
  layout.endpoint = endpoint->Field(2);
  layout.packetBytes = endpoint->Field(4, 2);
  return true;
}

}  // namespace

int ReadField(std::span<const uint8_t> bytes, size_t offset, size_t size) {
  int value = 0;
  for (size_t i = offset + size; i-- > offset;) {
    value = value << 8 | (i < bytes.size() ? bytes[i] : 0);
  }
  return value;
}

std::optional<Layout> AnalyzeConfiguration(std::span<const uint8_t> bytes) {
  const auto isInterface = [](const Descriptor& d) { return d.GetType() == kInterface; };
  const std::vector<Descriptor> all = Split(bytes);
  Layout layout;
  for (auto at = all.begin(); at != all.end(); ++at) {
    if (!isInterface(*at) || at->Field(5) != kAudioClass) continue;
    const Descriptors body(at + 1, std::find_if(at + 1, all.end(), isInterface));
    if (at->Field(6) == kAudioControl) {
      layout = {.controlInterface = at->Field(2)};
      if (!DecodeControl(body, layout)) return std::nullopt;
    } else if (at->Field(6) == kAudioStreaming && DecodeStreaming(*at, body, layout)) {
      return layout;
    }
  }
  return std::nullopt;
}

}  // namespace usbmic
