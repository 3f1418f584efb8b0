#pragma once

#include "engine/char/CharInit.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitConfig.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/system/data/DataContext.h"
#include "support/rnd/RndTest.h"

/// The characters' classes, and a body in "body.vesk".
class DressingTest : public RndTest {
 protected:
  explicit DressingTest(const RndConfig& config) : RndTest(config) {
    CharInit();
    OutfitConfig::Init();
    CompositeCharacter::Init();
  }

  /// Scripts know it as $body, and its outfit loader as $loader.
  CompositeCharacter& LoadBody(std::string_view fields, std::string_view objects = "") {
    mBody.reset();
    const FilePath file = mScenes.Write(
        "body.vesk", MakeString("(CompositeCharacter \"a_b_c\" %s) %s", fields, objects));
    mBody.reset(dynamic_cast<CompositeCharacter*>(DirLoader::LoadObjects(file).release()));
    if (!mBody) Fatal("The body did not load: %s", mWarnings.Take().back());
    DataVariable("body") = mBody.get();
    DataVariable("loader") = mBody->GetOutfitLoader();
    return *mBody;
  }

  /// A property of one of the body's objects.
  DataNode PropertyOf(std::string_view object, Symbol property) {
    return mBody->FindObject(object)->Property(property);
  }
  bool Has(std::string_view object) { return mBody->FindObject(object) != nullptr; }

  std::unique_ptr<CompositeCharacter> mBody;
};
