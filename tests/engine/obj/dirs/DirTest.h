#pragma once

#include "engine/obj/ObjDirItr.h"
#include "engine/os/BinStream.h"
#include "support/EngineTest.h"
#include "support/scene/SceneFixture.h"

/// An object with a value and a reference.
class Token : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Token")

  void Load(BinStream& in) override {
    in >> value >> link;
    sawProxyFlag = gLoadingProxyFromDisk;
  }
  void Copy(const Vtn::Object* from, CopyType type) override {
    value = dynamic_cast<const Token*>(from)->value;
    copiedAs = type;
  }

  int value = 0;
  ObjPtr<Vtn::Object> link{this};
  bool sawProxyFlag = false;
  std::optional<CopyType> copiedAs;
};

/// A directory whose holder sets its position, and whose own file names its favourite.
class Stage : public ObjectDir {
 public:
  OBJ_CLASS_NAME("Stage")

  void PostLoad(BinStream& in) override {
    ObjectDir::PostLoad(in);
    const int stored = in.Get<int32_t>();
    if (!gLoadingProxyFromDisk) position = stored;
    if (!IsProxy()) in >> favourite;
  }
  void SyncObjects() override {
    ++syncs;
    ObjectDir::SyncObjects();
  }

  int position = 0;
  ObjPtr<Token> favourite{this};
  int syncs = 0;
  std::vector<String> changes;

 protected:
  void AddedObject(Vtn::Object* object) override { changes.push_back("+" + object->Name()); }
  void RemovingObject(Vtn::Object* object) override { changes.push_back("-" + object->Name()); }
};

class DirTest : public EngineTest {
 protected:
  DirTest()
      : EngineTest(R"((objects (Stage (types (plain (kind 1) (sync_objects {set [synced] TRUE}))
                                             (fancy (kind 2))
                                             (faulty (sync_objects {+ 1 oops}))))))") {
    Vtn::Object::Register<Token, Stage>();
    mScenes.AddLayouts(R"(
      (class Token (int value) (ref link))
      (class Stage (base ObjectDir) (int position) (if root (ref favourite))))");
  }

  static std::vector<String> TokenNames(ObjectDir* dir, bool subdirs) {
    std::vector<String> names;
    for (const Token* token : ObjDirItr<Token>(dir, subdirs)) names.push_back(token->Name());
    return names;
  }

  SceneFixture mScenes;
};
