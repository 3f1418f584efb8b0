#include "engine/rnd/wii/WiiRnd.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiEnviron.h"
#include "engine/rnd/wii/WiiLight.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiMesh.h"
#include "engine/rnd/wii/WiiMovie.h"
#include "engine/rnd/wii/WiiMultiMesh.h"
#include "engine/rnd/wii/WiiParticleSys.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/rnd/wii/WiiSplitPostProc.h"
#include "engine/rnd/wii/WiiTex.h"
#include "engine/rnd/wii/WiiTexRenderer.h"
#include "engine/system/SystemConfig.h"
#include "platform/window/Window.h"

WiiRnd* TheWiiRnd = nullptr;

namespace {

constexpr gpu::Size kScreenSize{608, 456};

constexpr std::pair<const char*, int NgStats::*> kCounters[] = {
    {"faces", &NgStats::faces},
    {"parts", &NgStats::parts},
    {"part_sys", &NgStats::partSys},
    {"reg_meshes", &NgStats::regMeshes},
    {"mut_meshes", &NgStats::mutMeshes},
    {"bones", &NgStats::bones},
    {"mats", &NgStats::mats},
    {"cams", &NgStats::cams},
    {"lights", &NgStats::lights},
    {"multimesh", &NgStats::multiMesh},
};

}  // namespace

WiiRnd::WiiRnd(platform::Window& window) : mWindow(window) { TheWiiRnd = this; }

WiiRnd::~WiiRnd() { TheWiiRnd = nullptr; }

void WiiRnd::PreInit() {
  if (mDevice) return;
  mDevice = std::make_unique<gpu::Device>(mWindow);
  SetScreenSize(kScreenSize.width, kScreenSize.height);
  SetAspect(kWidescreen);
  CreateScreen();
}

void WiiRnd::Init() {
  PreInit();
  Rnd::Init();
  CreateScreen();
  SetSync(Sync());

  Register<WiiCam, WiiEnviron, WiiLight, WiiMesh, WiiMovie, WiiMultiMesh, WiiParticleSys, WiiTex,
           WiiTexRenderer>();
  WiiMat::Init();
  WiiPostProc::Init();
  CreateDefaults();

  mGPUMem.Init(std::max(SystemConfig("rnd")->Find<int>("gpu_queue"), 0));
  mGPUMemOverlay = RndOverlay::Find("gpu_queue");
  mSplitPostProc = std::make_unique<WiiSplitPostProc>();
}

void WiiRnd::Terminate() {
  SetInWorld(false);
  mSplitPostProc.reset();
  mGPUMemOverlay = nullptr;
  WiiPostProc::Terminate();
  WiiMat::Terminate();
  Rnd::Terminate();
}

void WiiRnd::CreateScreen() {
  mScreen.emplace(gpu::Size{Width(), Height()}, gpu::Surface::Resolution::kPicture);
  MakeDrawTarget();
  MakeCurrent();
}

DataNode WiiRnd::Handle(DataArray* msg, bool warn) {
  static const MessageTable<WiiRnd> kMessages{
      {"prepare", &WiiRnd::Prepare},
      {"new_lighting", [](WiiRnd& self, bool on) { self.mNewLighting = on; }},
      {"wii_postproc", [](WiiRnd& self, bool on) { self.mPostProcessing = on; }},
      {"toggle_wii_postproc", [](WiiRnd& self) { self.mPostProcessing = !self.mPostProcessing; }},
      {"full_effects", [](WiiRnd&, bool full) { WiiPostProc::SetFullEffects(full); }},
      {"smooth_edges", [](WiiRnd& self, bool smooth) { self.mDevice->SmoothEdges(smooth); }},
      {"tri_frame", &WiiRnd::SetTriFrameRendering},
      {"set_screen_dimming", &WiiRnd::SetScreenDimming},
  };
  return kMessages.Dispatch<Rnd>(*this, msg, warn);
}

float WiiRnd::YRatio() const { return GetAspect() == kWidescreen ? 9.0f / 16 : 3.0f / 4; }

void WiiRnd::SetSync(int interval) {
  Rnd::SetSync(interval);
  mWindow.SetVerticalSync(interval != 0);
}

void WiiRnd::BeginDrawing() {
  if (!mDevice) return;
  if (!mSplitPostProc) return CopyBuffer();

  BeginFrame(false);
  ResetStats();
  if (HasPreClearDraws()) {
    // Some are drawn on the screen, and copied from it.
    mDevice->Clear(DeviceClearColor());
    DrawPreClear();
  }
  mSplitPostProc->ShowFinished();
  SetInWorld(true);
  mSplitPostProc->BeginWorld();
  DefaultCam()->Select();
  if (auto* postProc = dynamic_cast<WiiPostProc*>(RndPostProc::Current())) postProc->BeginWorld();
}

void WiiRnd::BeginDrawing(bool overScreen) {
  if (!overScreen) return BeginDrawing();
  if (!mSplitPostProc) return;
  BeginFrame(true);
  SkipWorld();
}

void WiiRnd::BeginFrame(bool overScreen) {
  mOverScreen = overScreen;
  SetInWorld(false);
  ResolvePointTests();
  mGPUMem.Begin(mGPUMemOverlay && mGPUMemOverlay->Showing() ? mGPUMemOverlay : nullptr);
  Rnd::BeginDrawing();
}

void WiiRnd::ResolvePointTests() {
  const float unitsPerPixel = FrameSize().width / static_cast<float>(Width());
  for (const PointTest& test : TakePointTests()) {
    const uint32_t depth =
        mDevice->PeekDepth(static_cast<float>(test.x) * unitsPerPixel, static_cast<float>(test.y));
    test.flare->SetTestResult(depth > test.depth);
  }
}

void WiiRnd::CopyBuffer() {
  SetInWorld(false);
  mDevice->Present(*mScreen);
  mDevice->Clear(DeviceClearColor());
}

void WiiRnd::DoWorldEnd() {
  // The passes cover the whole world, wherever the last camera was pointing.
  SetInWorld(true);
  Rnd::DoWorldEnd();
  ResolvePointTests();
}

void WiiRnd::DoPostProcess() {
  Rnd::DoPostProcess();
  SetInWorld(false);
  // Not before the world is drawn: a renderer clears at no cost what it goes on to draw on.
  mDevice->Clear(DeviceClearColor());
  mSplitPostProc->DrawFinalTex();
  if (RndCam* cam = RndCam::Current()) cam->Select();
}

void WiiRnd::EndDrawing() {
  if (!mSplitPostProc) return;
  Rnd::EndDrawing();
  mGPUMem.End();
  if (!mOverScreen) mDevice->Present(*mScreen);
}

void WiiRnd::SetInWorld(bool inWorld) {
  mInWorld = inWorld;
  MakeDrawTarget();
  MakeCurrent();
}

void WiiRnd::MakeCurrent() { SetSurface(mInWorld ? mSplitPostProc->World() : *mScreen); }

void WiiRnd::SetSurface(gpu::Surface& surface) {
  mDevice->SetTarget(surface);
  SetViewport({surface.Bounds()});
}

void WiiRnd::SetViewport(const gpu::Viewport& viewport) {
  mDevice->SetViewport(viewport);
  mDevice->SetScissor(viewport.area);
}

gpu::Color WiiRnd::DeviceClearColor() const {
  gpu::Color color = ToGpu(ClearColor());
  color.alpha = 0;
  return color;
}

gpu::Image WiiRnd::ReadScreen() { return mDevice->ReadPixels(*mScreen); }

void WiiRnd::ResetStats() {
  const int commands = ProcCommands();
  mCountedStats = &mStats[commands & kProcFirstSlice ? 0 : commands == kProcSecondSlice ? 1 : 2];
  *mCountedStats = {};
}

float WiiRnd::UpdateOverlay(RndOverlay* overlay, float y) {
  if (overlay != StatsOverlay()) return Rnd::UpdateOverlay(overlay, y);
  PrintStats(*overlay);
  mCountedStats = &mStats.back();
  return y;
}

void WiiRnd::PrintStats(RndOverlay& overlay) {
  const bool sliced = ProcCommands() == kProcFirstSlice || ProcCommands() == kProcSecondSlice;
  overlay.Clear();
  for (const auto& [name, counter] : kCounters) {
    overlay << name << ' ' << mStats[0].*counter;
    if (sliced) overlay << ' ' << mStats[1].*counter;
    overlay << '\n';
  }
}
