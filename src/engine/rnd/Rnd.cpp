#include "engine/rnd/Rnd.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/ParamEdit.h"
#include "engine/rnd/PostProcessor.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"

Rnd* TheRnd = nullptr;

namespace {

/// How much of a character's cell lies above a small letter.
constexpr float kSmallLetterTop = 0.3f;
constexpr float kSmallLetterHeight = 0.7f;

template <class T>
std::unique_ptr<T> NewNamed(std::string_view name) {
  std::unique_ptr<T> object = Vtn::Object::New<T>();
  object->SetName(name, ObjectDir::sMainDir);
  return object;
}

std::unique_ptr<RndMat> NewVertexColorMat() {
  std::unique_ptr<RndMat> mat = Vtn::Object::New<RndMat>();
  mat->SetUseEnviron(false);
  mat->SetPrelit(true);
  return mat;
}

DataArrayPtr MakeSmallLetter(const DataArray* capital) {
  const DataArrayPtr glyph = capital->Clone();
  for (const DataNode& node : glyph->Nodes()) {
    DataArray* stroke = node.LiteralArray();
    for (int i = 1; stroke && i < stroke->Size(); i += 2) {
      stroke->Node(i) = kSmallLetterTop + kSmallLetterHeight * stroke->Float(i);
    }
  }
  return glyph;
}

}  // namespace

Rnd::Rnd() { TheRnd = this; }

Rnd::~Rnd() { TheRnd = nullptr; }

void Rnd::Init() {
  SetName("rnd", ObjectDir::sMainDir);
  if (const DataArray* config = FindSystemConfig("rnd")) ReadConfig(config);
  if (OptionBool("widescreen")) mAspect = kWidescreen;
  SetupFont();

  RndOverlay::Init();
  mRateOverlay = TakeOverlay("rate");
  mHeapOverlay = TakeOverlay("heap");
  mStatsOverlay = TakeOverlay("stats");
  mTimersOverlay = TakeOverlay("timers");
  mGSTiming = ShowTimers();
  mParamEdit = std::make_unique<ParamEdit>();

  InitClasses();
  CreateDefaults();
}

void Rnd::Terminate() {
  DeleteDefaults();
  TerminateClasses();
  mParamEdit.reset();
  mRateOverlay = mHeapOverlay = mStatsOverlay = mTimersOverlay = nullptr;
  RndOverlay::Terminate();
  mFont = nullptr;
  SetName("", nullptr);
}

void Rnd::ReadConfig(const DataArray* config) {
  config->FindData("bpp", mBpp, false);
  SetScreenSize(config->FindOr("width", mWidth), config->FindOr("height", mHeight));
  config->FindData("clear_color", mClearColor, false);
  config->FindData("sync", mSync, false);
}

void Rnd::SetScreenSize(int width, int height) {
  mWidth = std::max(width, 1);
  mHeight = std::max(height, 1);
}

void Rnd::SetupFont() {
  const DataArray* font = FindSystemConfig("rnd", "font");
  if (!font) return;
  mFont = font->Clone(false);
  if (mFont->Size() < 'z' + 2) mFont->Resize('z' + 2);
  for (int letter = 0; letter <= 'z' - 'a'; ++letter) {
    const DataArray* capital = mFont->Node('A' + letter + 1).LiteralArray();
    if (capital) mFont->Node('a' + letter + 1) = MakeSmallLetter(capital);
  }
}

RndOverlay* Rnd::TakeOverlay(Symbol name) {
  RndOverlay* overlay = RndOverlay::FindOrWarn(name);
  if (overlay) overlay->SetCallback(this);
  return overlay;
}

void Rnd::CreateDefaults() {
  DeleteDefaults();
  mDefaultCam = NewNamed<RndCam>("[default cam]");
  mDefaultEnv = NewNamed<RndEnviron>("[default env]");
  mDefaultLight = NewNamed<RndLight>("[default lit]");
  mDefaultLight->SetTransParent(mDefaultCam.get(), false);
  mDefaultEnv->AddLight(mDefaultLight.get());

  mDefaultMat = NewVertexColorMat();
  mOverlayMat = NewVertexColorMat();
  mOverlayMat->SetBlend(RndMat::kBlendSrcAlpha);
  mOverlayMat->SetZMode(RndMat::kZModeForce);
}

void Rnd::DeleteDefaults() {
  mOverlayMat.reset();
  mDefaultMat.reset();
  mDefaultLight.reset();
  mDefaultEnv.reset();
  mDefaultCam.reset();
}

float Rnd::YRatio() const {
  switch (mAspect) {
    case kSquare:
      return 1;
    case kWidescreen:
      return 9.0f / 16;
    default:
      return 3.0f / 4;
  }
}

void Rnd::BeginDrawing() {
  mDrawing = true;
  mWorldEnded = false;
  mFrameTimer.Restart();
  mLastProcCommands = std::exchange(mProcCommands, mProcCounter.ProcCommands());
  mDefaultCam->Select();
  mDefaultEnv->Select(nullptr);
  mPointTests.clear();
}

void Rnd::DrawPreClear() {
  for (RndDrawable* drawable : mPreClearDraws) {
    if (drawable->Showing()) drawable->DrawPreClear();
  }
}

void Rnd::EndWorld() {
  if (std::exchange(mWorldEnded, true)) return;
  DoWorldEnd();
  DoPostProcess();
}

void Rnd::DoWorldEnd() {
  for (PostProcessor* pass : mPostProcessors) pass->EndWorld();
}

void Rnd::DoPostProcess() {
  for (PostProcessor* pass : mPostProcessors) pass->DoPost();
}

void Rnd::EndDrawing() {
  EndWorld();
  mDefaultCam->Select();
  RndOverlay::DrawAll();
  mDrawing = false;
}

void Rnd::ResetProcCounter() {
  if (mDrawing) {
    mProcCounter.Restart();
  } else {
    mLastProcCommands |= kProcFirstSlice;
  }
}

void Rnd::RegisterPostProcessor(PostProcessor* pass) {
  mPostProcessors.push_back(pass);
  std::ranges::stable_sort(mPostProcessors, {}, &PostProcessor::Priority);
}

void Rnd::UnregisterPostProcessor(PostProcessor* pass) { std::erase(mPostProcessors, pass); }

void Rnd::AddPreClearDraw(RndDrawable* drawable) {
  if (mPreClearDraws.contains(drawable)) return;
  mPreClearDraws.push_back(drawable);
  mPreClearDraws.sort(SortDraws);
}

void Rnd::RemovePreClearDraw(RndDrawable* drawable) { mPreClearDraws.remove(drawable); }

void Rnd::TestPoint(const Vector3& position, RndFlare* flare) {
  RndCam* cam = RndCam::Current();
  Vector2 screen;
  const float depth = cam->WorldToScreen(position, screen);
  const bool inView = !cam->TargetTex() && depth >= cam->NearPlane() && depth <= cam->FarPlane() &&
                      screen.x >= 0 && screen.x < 1 && screen.y >= 0 && screen.y < 1;
  if (!inView) return flare->SetTestResult(false);
  mPointTests.push_back({static_cast<int>(screen.x * static_cast<float>(mWidth)),
                         static_cast<int>(screen.y * static_cast<float>(mHeight)),
                         cam->ProjectZ(depth), flare});
}

void Rnd::RemovePointTest(RndFlare* flare) {
  std::erase_if(mPointTests, [flare](const PointTest& test) { return test.flare == flare; });
}

void Rnd::DrawRect(const Vtn::Rect&, const Vtn::Color&, RndMat*, const Vtn::Color*,
                   const Vtn::Color*) {}

float Rnd::DrawString(std::string_view, const Vector2& position, const Vtn::Color&) {
  return position.y;
}

void Rnd::DrawLine(const Vector3&, const Vector3&, const Vtn::Color&) {}

void Rnd::DrawRectScreen(const Vtn::Rect& rect, const Vtn::Color& color, RndMat* mat,
                         const Vtn::Color* right, const Vtn::Color* bottom) {
  const auto width = static_cast<float>(mWidth);
  const auto height = static_cast<float>(mHeight);
  DrawRect({rect.x * width, rect.y * height, rect.w * width, rect.h * height}, color, mat, right,
           bottom);
}

float Rnd::DrawStringScreen(std::string_view text, const Vector2& position,
                            const Vtn::Color& color) {
  const auto width = static_cast<float>(mWidth);
  const auto height = static_cast<float>(mHeight);
  return DrawString(text, {position.x * width, position.y * height}, color) / height;
}

int Rnd::GetUserNumber() const {
  return static_cast<int>(std::ssize(mUserNumbers) - std::ranges::count(mUserNumbers, kNoUser));
}

void Rnd::AddUserNumber(int number) {
  if (std::ranges::count(mUserNumbers, number) > 0) return;
  const auto slot = std::ranges::find(mUserNumbers, kNoUser);
  if (slot != mUserNumbers.end()) *slot = number;
}

void Rnd::RemoveUserNumber(int number) { std::ranges::replace(mUserNumbers, number, kNoUser); }
