#pragma once

#include <memory>
#include <string_view>

#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndDir.h"
#include "support/EngineTest.h"
#include "support/scene/SceneFixture.h"

/// What a test adds to the game's configuration of the renderer, as script text. An entry hides the
/// game's entry of the same key.
struct RndConfig {
  std::string_view rnd;      ///< Entries of the section "rnd".
  std::string_view objects;  ///< Entries of the section "objects".
  std::string_view other;    ///< Whole sections.
};

/// The foundation and the portable renderer, which runs frames and draws nothing. To see what is
/// drawn, use PictureTest.
class RndTest : public EngineTest {
 protected:
  explicit RndTest(const RndConfig& config = {});
  /// Leaves the renderer to be started by the derived fixture.
  struct NoRenderer {};
  RndTest(const RndConfig& config, NoRenderer);
  ~RndTest() override;

  void StartRenderer(std::unique_ptr<Rnd> renderer);
  void StopRenderer();

  /// Loads objects into a new RndDir named "root", which lasts until the next call.
  RndDir& LoadScene(std::string_view objects);
  RndDir& Scene() { return *mScene; }
  /// An object of that scene, which must be there.
  template <class T>
  T& Get(std::string_view name) {
    T* object = mScene->Find<T>(name, false);
    if (!object) Fatal("The test's scene has no \"%s\" of that class", name);
    return *object;
  }

  SceneFixture mScenes;

 private:
  std::unique_ptr<Rnd> mRenderer;
  std::unique_ptr<RndDir> mScene;
};
