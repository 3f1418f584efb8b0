#include "support/rnd/RndTest.h"

#include <fstream>
#include <sstream>

#include "mkdisc/shapes/ShapeReader.h"

namespace {

String GameConfig(std::string_view file) {
  std::ostringstream text;
  text << '\n' << std::ifstream(DUVI_DATA_DIR "/config/" + String(file)).rdbuf() << '\n';
  return text.str();
}

String ConfigText(const RndConfig& config) {
  return MakeString("%s\n(rnd %s %s)\n(objects %s %s %s)", config.other, config.rnd,
                    GameConfig("rnd.dta"), config.objects, GameConfig("objects/foundation.dta"),
                    GameConfig("objects/rnd.dta"));
}

}  // namespace

RndTest::RndTest(const RndConfig& config) : RndTest(config, NoRenderer{}) {
  StartRenderer(std::make_unique<Rnd>());
}

RndTest::RndTest(const RndConfig& config, NoRenderer) : EngineTest(ConfigText(config)) {
  mScenes.Writer().AddHook("Mesh.shape", mkdisc::SetMeshShape);
}

RndTest::~RndTest() { StopRenderer(); }

void RndTest::StartRenderer(std::unique_ptr<Rnd> renderer) {
  mRenderer = std::move(renderer);
  mRenderer->Init();
}

void RndTest::StopRenderer() {
  mScene.reset();
  if (mRenderer) mRenderer->Terminate();
  mRenderer.reset();
}

RndDir& RndTest::LoadScene(std::string_view objects) {
  mScene.reset();
  mScene = mScenes.Load<RndDir>("(RndDir \"root\") " + String(objects));
  if (!mScene)
    Fatal("The test's scene does not load: %s", testing::PrintToString(mWarnings.Take()));
  return *mScene;
}
