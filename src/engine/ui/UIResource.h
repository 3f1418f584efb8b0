#pragma once

#include <memory>
#include <vector>

#include "engine/obj/ObjDirPtr.h"

class RndDir;
class RndFont;
class RndMat;
class RndMesh;
class RndText;

struct UIMat {
  Symbol state;
  RndMat* mat = nullptr;
};

/// A mesh of a resource, with its material in each component state.
struct UIMesh {
  RndMesh* mesh = nullptr;
  std::vector<UIMat> mats;
};

struct UIFont {
  Symbol state;
  RndFont* font = nullptr;
};

/// A text template of a resource, with its font in each component state.
struct UIText {
  Symbol name;
  RndText* text = nullptr;  ///< Null when the scene lacks it.
  std::vector<UIFont> fonts;
};

/// The look that all the widgets of a class, or of one of its types, share: a scene of templates,
/// loaded while any of them uses it. TheUI keeps the resources.
class UIResource {
 public:
  /// `config` is the class's entry under "objects" or, with the class's resource, a type's.
  explicit UIResource(DataArray* config, std::shared_ptr<UIResource> classResource = nullptr);
  ~UIResource();

  /// "UILabel", or "UILabel:title" for a type.
  static Symbol MakeID(Symbol className, Symbol type);
  static bool Compare(const UIResource& a, const UIResource& b) { return a.mID < b.mID; }

  Symbol ID() const { return mID; }
  Symbol ClassName() const { return mClassResource ? mClassResource->ClassName() : mID; }
  const FilePath& File() const { return mFile; }
  bool IsValid() const { return !mFile.Empty(); }

  /// Whether its scene has turned out not to load, which has been reported.
  bool Failed() const { return mFailed; }
  /// Starts to load the scene, unless it is there or has failed before.
  void Load();
  /// Waits for the scene and counts a use of it. False, counting none, when there is no scene.
  bool PostLoad();
  /// Gives up a use that was counted. The scene goes with the last.
  void Release();
  void ForceRelease();

  /// Null while nothing uses it.
  RndDir* Dir() const;
  const std::vector<UIMesh>& Meshes() const { return mMeshes; }
  /// A mesh that has no material for the state keeps the one it has.
  void UpdateMeshes(Symbol state) const;
  /// Null when there is none of that name.
  const UIText* FindTextTemplate(Symbol name) const;
  /// The template's own font for a state that it does not list; null without the template.
  RndFont* StateFont(Symbol name, Symbol state) const;

 private:
  void ReadMeshes(const DataArray* entries);
  void ReadTexts(const DataArray* entries);
  void InheritFromClass(bool meshes, bool texts);

  DataArrayPtr mConfig;
  std::shared_ptr<UIResource> mClassResource;
  Symbol mID;
  FilePath mFile;

  ObjDirPtr<RndDir> mDir;
  int mUseCount = 0;
  bool mFailed = false;
  bool mWaiting = false;            ///< PostLoad is on the call stack.
  bool mUsesClassResource = false;  ///< Holds a use of it, for the entries copied from it.
  std::vector<UIMesh> mMeshes;
  std::vector<UIText> mTexts;
};
