#pragma once

#include <memory>
#include <string_view>

#include "engine/obj/ObjectDir.h"
#include "mkdisc/scene/SceneWriter.h"

/// Makes scenes for a test from source text, by the layouts in data/layouts. A member of an
/// EngineTest. A source that does not compile fails the test.
///
///   const auto dir = mScenes.LoadObjects(R"((Mat "red.mat" (color 1 0 0)))");
///
/// An older revision, or any bytes at all, is an object with a layout of its own:
///
///   (Mat "old.mat" (with_layout (revision 21) (base Object) (color 1 0 0) (bytes "00 ff")))
class SceneFixture {
 public:
  SceneFixture();

  /// For the hooks of computed fields.
  mkdisc::SceneWriter& Writer() { return mWriter; }
  /// For classes that exist only in the test.
  void AddLayouts(std::string_view text);

  /// Includes start at the top of data/.
  SceneContainer Compile(std::string_view source, std::string_view discFolder = ".");
  /// What the writer says of a source that it should refuse.
  String ErrorOf(std::string_view source);

  /// Puts a scene file on the test's disc.
  FilePath Write(std::string_view path, std::string_view source);
  /// Loads a source that opens with its root, as if from the top of the disc. Null when it fails.
  template <class T = ObjectDir>
  std::unique_ptr<T> Load(std::string_view source) {
    std::unique_ptr<ObjectDir> dir = Load(Compile(source));
    return std::unique_ptr<T>(dynamic_cast<T*>(dir.get()) ? static_cast<T*>(dir.release())
                                                          : nullptr);
  }
  static std::unique_ptr<ObjectDir> Load(const SceneContainer& scene);
  /// Loads objects into a plain ObjectDir named "root".
  std::unique_ptr<ObjectDir> LoadObjects(std::string_view objects);

 private:
  mkdisc::SceneWriter mWriter;
};
