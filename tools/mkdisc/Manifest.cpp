#include "mkdisc/Manifest.h"

#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/MakeString.h"
#include "platform/machine/Storage.h"

namespace mkdisc {

Manifest Manifest::Read(std::string_view path) {
  const String bytes = platform::ReadWholeFile(path).value_or("");
  BufStream in(bytes.data(), bytes.size());
  Manifest manifest;
  for (int sources = in.ReadCount(); sources > 0; --sources) {
    Entry& entry = manifest.entries[in.Get<String>()];
    for (int inputs = in.ReadCount(); inputs > 0; --inputs) in >> entry.inputs[in.Get<String>()];
    in >> entry.outputs;
  }
  return in.Fail() ? Manifest() : manifest;
}

bool Manifest::Write(std::string_view path) const {
  MemStream out;
  out << static_cast<int32_t>(entries.size());
  for (const auto& [source, entry] : entries) {
    out << source << static_cast<int32_t>(entry.inputs.size());
    for (const auto& [input, stamp] : entry.inputs) out << input << stamp;
    out << entry.outputs;
  }
  return platform::WriteWholeFile(path, out.Bytes());
}

uint64_t Stamp(const String& path) {
  const std::optional<platform::FileStatus> status = platform::StatusOf(path);
  if (!status) return 0;
  String state;
  if (status->isFolder) {
    for (const String& name : platform::ListFolder(path)) {
      state += name + std::to_string(Stamp(path + '/' + name));
    }
  } else {
    state = MakeString("%d %d", status->size, status->modified);
  }
  return std::hash<String>()(state);
}

}  // namespace mkdisc
