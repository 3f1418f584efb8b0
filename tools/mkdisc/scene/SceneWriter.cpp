#include "mkdisc/scene/SceneWriter.h"

#include <set>

#include "engine/os/file/Path.h"
#include "engine/system/data/DataMacro.h"
#include "engine/system/script/DataReader.h"
#include "mkdisc/scene/Expand.h"
#include "mkdisc/scene/RecordWriter.h"
#include "platform/machine/Storage.h"

namespace mkdisc {

DataArrayPtr ReadSourceText(std::string_view text, std::string_view path,
                            std::vector<String>& inputs) {
  String error;
  {
    const DataMacroScope macros;
    DataReader reader(DataOrigin::kTrusted);
    const DataArrayPtr source = reader.Read(text, path);
    for (const Symbol file : reader.Included()) inputs.emplace_back(file.View());
    if (source) return source;
    error = reader.Error();
  }
  // Only now that the reader's own trap is gone does the caller's hear of it.
  ScriptError(nullptr, "%s", error);
  return DataArray::New();
}

std::vector<uint8_t> SceneBytes(const SceneContainer& scene) {
  MemStream out;
  scene.Save(out);
  return out.TakeBytes();
}

void SceneWriter::AddLayoutFolder(std::string_view folder) {
  for (const String& name : platform::ListFolder(folder)) {
    if (FileGetExt(name) != "layout") continue;
    const String path = FileMakePath(folder, name);
    const std::optional<String> text = platform::ReadWholeFile(path);
    if (!text) return ScriptError(nullptr, "Cannot read %s", path);
    AddLayouts(*text, path);
  }
  mLayouts.Check();
}

void SceneWriter::AddLayouts(std::string_view text, std::string_view path) {
  std::vector<String> included;
  mLayouts.Add(ReadSourceText(text, path, included));
}

SceneContainer SceneWriter::Compile(std::string_view text, std::string_view path,
                                    std::string_view discFolder, std::vector<String>& inputs) {
  return CompileObjects({Expand(ReadSourceText(text, path, inputs)), 0}, discFolder, inputs);
}

std::map<String, SceneContainer> SceneWriter::CompileSeveral(std::string_view text,
                                                             std::string_view path,
                                                             std::string_view discFolder,
                                                             std::vector<String>& inputs) {
  const DataArrayPtr source = Expand(ReadSourceText(text, path, inputs));
  std::map<String, SceneContainer> scenes;
  for (const DataNode& node : source->Nodes()) {
    DataArray* entry = AsEntry(node);
    if (!entry || entry->Sym(0) != "scene") {
      ScriptError(entry ? entry : source.Get(), "Expected (scene \"path\" object ...)");
      break;
    }
    const String name = FileMakePath(discFolder, entry->Str(1));
    if (scenes.contains(name)) ScriptError(entry, "\"%s\" is there twice", name);
    scenes[name] = CompileObjects({entry, 2}, FileGetPath(name), inputs);
  }
  return scenes;
}

SceneContainer SceneWriter::CompileObjects(const Values& objects, std::string_view discFolder,
                                           std::vector<String>& inputs) {
  const DataArrayPtr& source = objects.source;
  if (objects.nodes.empty()) ScriptError(source, "A scene opens with its root directory");
  SceneContainer scene;
  std::set<String> names;
  for (const DataNode& node : objects.nodes) {
    DataArray* object = AsEntry(node);
    if (!object) {
      ScriptError(node.LiteralArray() ? node.LiteralArray() : source.Get(),
                  "An object is written (Class \"name\" (field value) ...)");
      break;
    }
    scene.records.push_back(CompileObject(object, scene.records.empty(), discFolder, inputs));
    const String& name = scene.records.back().name;
    if (!names.insert(name).second) ScriptError(object, "\"%s\" is there twice", name);
  }
  return scene;
}

SceneRecord SceneWriter::CompileObject(DataArray* object, bool isRoot, std::string_view discFolder,
                                       std::vector<String>& inputs) {
  SceneRecord record{object->Sym(0), object->Str(1)};
  if (record.name.empty() || record.name.size() > BinStream::kMaxNameLength) {
    ScriptError(object, "A name has 1 to %d bytes", BinStream::kMaxNameLength);
  }
  RecordWriter writer({mLayouts, mHooks, inputs, String(discFolder), isRoot});
  DataArray* first = object->Size() > 2 ? AsEntry(object->Node(2)) : nullptr;
  if (first && first->Sym(0) == "with_layout") {
    record.bytes = writer.Write(mLayouts.Parse(record.className, {first, 1}), {object, 3});
  } else if (!mLayouts.IsClass(record.className)) {
    ScriptError(object, "There is no class %s", record.className);
  } else if (isRoot && !IsDirectory(record.className)) {
    ScriptError(object, "A scene opens with its root directory, not a %s", record.className);
  } else {
    record.bytes = writer.Write(mLayouts.Find(record.className, object), {object, 2});
  }
  return record;
}

SceneRecord SceneWriter::DefaultRecord(Symbol className, bool isRoot, bool fillEmpty) {
  std::vector<String> inputs;
  RecordWriter writer({mLayouts, mHooks, inputs, String(FileRoot()), isRoot, fillEmpty});
  return {className, isRoot ? "root" : "object",
          writer.Write(mLayouts.Find(className, nullptr), {})};
}

}  // namespace mkdisc
