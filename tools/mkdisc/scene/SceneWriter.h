#pragma once

#include <map>
#include <string_view>
#include <vector>

#include "engine/obj/SceneContainer.h"
#include "mkdisc/scene/FieldValues.h"
#include "mkdisc/scene/Layout.h"

namespace mkdisc {

/// Turns scene sources into scenes, by the declared layouts. It runs scripts, so it needs
/// SystemInit and one thread at a time. Mistakes are script errors: set a DataErrorTrap to hear of
/// them.
class SceneWriter {
 public:
  /// Adds every ".layout" file of a folder, given by its full path.
  void AddLayoutFolder(std::string_view folder);
  /// `path` is what errors call the text, and where its includes start.
  void AddLayouts(std::string_view text, std::string_view path);
  /// `key` names a computed field, such as "Mesh.shape".
  void AddHook(Symbol key, FieldHook hook) { mHooks[key] = std::move(hook); }

  std::vector<Symbol> Classes() const { return mLayouts.Classes(); }
  bool IsDirectory(Symbol className) { return mLayouts.Find(className, nullptr).isDirectory; }

  /// Compiles `text`, the source at `path`, into a scene for `discFolder`. Adds the other files
  /// that it read to `inputs`.
  SceneContainer Compile(std::string_view text, std::string_view path, std::string_view discFolder,
                         std::vector<String>& inputs);
  /// The same for a source of entries (scene "path" object ...), whose paths start at `discFolder`.
  /// Gives the scenes by their paths on the disc, which have no extension.
  std::map<String, SceneContainer> CompileSeveral(std::string_view text, std::string_view path,
                                                  std::string_view discFolder,
                                                  std::vector<String>& inputs);
  /// A record of the class's defaults. With `fillEmpty`, every list has an element.
  SceneRecord DefaultRecord(Symbol className, bool isRoot, bool fillEmpty);

 private:
  SceneContainer CompileObjects(const Values& objects, std::string_view discFolder,
                                std::vector<String>& inputs);
  SceneRecord CompileObject(DataArray* object, bool isRoot, std::string_view discFolder,
                            std::vector<String>& inputs);

  LayoutSet mLayouts;
  std::map<Symbol, FieldHook> mHooks;
};

/// Reads source text with macros of its own, and adds the files that it includes to `inputs`. Empty
/// after a script error.
DataArrayPtr ReadSourceText(std::string_view text, std::string_view path,
                            std::vector<String>& inputs);

/// The bytes of a scene file.
std::vector<uint8_t> SceneBytes(const SceneContainer& scene);

}  // namespace mkdisc
