#include "support/world/WorldTest.h"

#include "engine/char/CharInit.h"
#include "engine/obj/TaskMgr.h"
#include "engine/world/WorldInit.h"

WorldTest::WorldTest(const Config& config) : UITest(config) {
  CharInit();
  WorldInit();
  mScenes.Write("figure.vesk", R"((Character "figure")
    (Mat "red.mat" (color 1 0 0) (use_environ FALSE))
    (Mesh "body.mesh" (mat "red.mat") (parent "figure") (shape box 2 2 8 (pos 0 0 4)))
    (Trans "spot_head.trans" (parent "figure") (local (pos 0 0 8))))");
}

WorldTest::~WorldTest() {
  mVenue.reset();
  WorldTerminate();
}

WorldDir& WorldTest::LoadVenue(std::string_view objects, std::string_view fields) {
  mVenue.reset();
  mVenue = mScenes.Load<WorldDir>(
      MakeString(R"((WorldDir "venue" (cam "cam") %s) (Cam "cam") %s)", fields, objects));
  if (!mVenue)
    Fatal("The test's venue does not load: %s", testing::PrintToString(mWarnings.Take()));
  Cam().Copy(TheRnd->DefaultCam(), Vtn::Object::kCopyDeep);
  return *mVenue;
}

DataNode WorldTest::Run(std::string_view script) {
  return Data(script)->ExecuteScript(0, mVenue.get());
}

void WorldTest::PollAt(float seconds) {
  TheTaskMgr->SetSecondsAndBeat(seconds, 2 * seconds, false);
  while (!(TheRnd->ProcCommands() & kProcPost)) Draw([] {});
  mVenue->Poll();
  TheTaskMgr->Poll();
}

testing::Matcher<Vector3> IsAt(float x, float y, float z, float tolerance) {
  using testing::Field;
  using testing::FloatNear;
  return testing::AllOf(Field("x", &Vector3::x, FloatNear(x, tolerance)),
                        Field("y", &Vector3::y, FloatNear(y, tolerance)),
                        Field("z", &Vector3::z, FloatNear(z, tolerance)));
}
