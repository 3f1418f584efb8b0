#include "engine/system/data/DataFile.h"

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/Debug.h"
#include "engine/system/TextStream.h"
#include "engine/system/script/DataReader.h"
#include "engine/system/script/DataRun.h"

namespace {

/// The entry's first element, when the node is an array that starts with a symbol or an integer.
const DataNode* TagOf(const DataNode& node) {
  if (node.Type() != kDataArray || node.LiteralArray()->Size() == 0) return nullptr;
  const DataNode& tag = node.LiteralArray()->Node(0);
  return tag.Type() == kDataSymbol || tag.Type() == kDataInt ? &tag : nullptr;
}

}  // namespace

DataArrayPtr DataReadFile(std::string_view path, bool warn, DataOrigin origin) {
  const auto bytes = FileReadAll(path);
  if (bytes) return DataReadText(String(bytes->begin(), bytes->end()), path, origin);
  if (warn) Warn("Cannot read %s", path);
  return {};
}

DataArrayPtr DataReadString(std::string_view text, DataOrigin origin) {
  return DataReadText(text, "<text>", origin);
}

DataArrayPtr DataReadText(std::string_view text, std::string_view path, DataOrigin origin,
                          std::vector<String>* included) {
  DataReader reader(origin);
  DataArrayPtr array = reader.Read(text, path);
  if (!array) Warn("%s", reader.Error());
  if (included)
    included->insert(included->end(), reader.Included().begin(), reader.Included().end());
  return array;
}

bool DataWriteFile(std::string_view path, const DataArray* array, int first) {
  StringStream text;
  for (const DataNode& node : array->Nodes(first)) {
    node.Print(text, false);
    text << '\n';
  }
  return platform::WriteWholeFile(FileQualifiedFilename(path), text.Str());
}

void DataMergeTags(DataArray* dest, const DataArray* src) {
  if (!dest || !src || dest == src) return;
  const DataDescent descent(src);
  for (int i = 0; descent && i < src->Size(); ++i) {
    const DataNode* tag = TagOf(src->Node(i));
    if (!tag) continue;
    const DataArray* entry = src->Node(i).LiteralArray();
    DataArray* existing = tag->Type() == kDataInt ? dest->FindArray(tag->Int(), false)
                                                  : dest->FindArray(tag->Sym(), false);
    if (existing) {
      DataMergeTags(existing, entry);
    } else {
      dest->Append(entry->Clone());
    }
  }
}
