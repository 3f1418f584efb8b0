#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Rect.h"
#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/ProcCounter.h"
#include "engine/rnd/RndOverlay.h"
#include "engine/system/Timer.h"

class ParamEdit;
class PostProcessor;
class RndCam;
class RndDrawable;
class RndEnviron;
class RndFlare;
class RndLight;
class RndMat;

/// The half of the renderer that knows no device: the screen's settings, the default scene objects
/// and the order of a frame. Scripts know it as "rnd". On its own it runs frames that draw nothing;
/// the application owns the back end that derives from it. One thread at a time may use it.
class Rnd : public virtual Vtn::Object, public RndOverlay::Callback {
 public:
  enum Aspect : int { kSquare, kRegular, kWidescreen, kLetterbox };
  /// Which pass is being drawn. There is only the ordinary one.
  enum DrawMode : int { kDrawNormal = 0 };

  Rnd();
  ~Rnd() override;

  /// Makes it possible to present frames, before there is any configuration.
  virtual void PreInit() {}
  /// Reads the configuration, registers the scene classes and makes the default objects.
  virtual void Init();
  virtual void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;
  float UpdateOverlay(RndOverlay* overlay, float y) override;

  // The screen. Its size is in logical pixels, whatever the window's.

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  int Bpp() const { return mBpp; }
  Aspect GetAspect() const { return mAspect; }
  void SetAspect(Aspect aspect) { mAspect = aspect; }
  /// The picture's height over its width.
  virtual float YRatio() const;
  const Vtn::Color& ClearColor() const { return mClearColor; }
  void SetClearColor(const Vtn::Color& color) { mClearColor = color; }
  /// Zero presents frames without waiting for the display.
  virtual void SetSync(int interval) { mSync = interval; }
  int Sync() const { return mSync; }
  void SetShrinkToSafeArea(bool shrink) { mShrinkToSafeArea = shrink; }

  RndCam* DefaultCam() const { return mDefaultCam.get(); }
  RndEnviron* DefaultEnv() const { return mDefaultEnv.get(); }
  /// For whatever has no material: unlit, in the colours of its vertices.
  RndMat* DefaultMat() const { return mDefaultMat.get(); }
  /// The same, blended by alpha and drawn over everything.
  RndMat* OverlayMat() const { return mOverlayMat.get(); }

  // The frame: BeginDrawing, the world, EndWorld, whatever lies over the world, EndDrawing.

  virtual void BeginDrawing();
  /// Runs the post-processors, on the first call of a frame only.
  void EndWorld();
  virtual void EndDrawing();
  /// Turns drawing back to the screen after it has gone into a texture.
  virtual void MakeDrawTarget() {}

  bool Drawing() const { return mDrawing; }
  DrawMode GetDrawMode() const { return kDrawNormal; }
  bool InGame() const { return mInGame; }
  void SetInGame(bool inGame) { mInGame = inGame; }
  /// When off, the application dims the whole frame.
  bool AppDraw() const { return mAppDraw; }

  /// The ProcCommand bits of this frame and of the one before.
  int ProcCommands() const { return mProcCommands; }
  int LastProcCommands() const { return mLastProcCommands; }
  void SetProcAndLock(bool lock) { mProcCounter.SetProcAndLock(lock); }
  bool ProcAndLock() const { return mProcCounter.ProcAndLock(); }
  void HoldPicture() { mProcCounter.Hold(); }
  void ResetProcCounter();
  void SetTriFrameRendering(bool triFrame) { mProcCounter.SetTriFrame(triFrame); }

  void RegisterPostProcessor(PostProcessor* pass);
  void UnregisterPostProcessor(PostProcessor* pass);

  /// A listed drawable gets DrawPreClear at the start of each frame, to draw into a texture.
  void AddPreClearDraw(RndDrawable* drawable);
  void RemovePreClearDraw(RndDrawable* drawable);

  /// Tells `flare` whether anything hides a point: at once when the point is out of view, and
  /// otherwise when all is drawn that might, which is before the next frame.
  void TestPoint(const Vector3& position, RndFlare* flare);
  void RemovePointTest(RndFlare* flare);

  // Flat drawing.

  /// In logical pixels. The colour fades to `right` or else to `bottom` where one is given.
  virtual void DrawRect(const Vtn::Rect& rect, const Vtn::Color& color, RndMat* mat,
                        const Vtn::Color* right = nullptr, const Vtn::Color* bottom = nullptr);
  /// Debug text, in logical pixels. Gives the y below it.
  virtual float DrawString(std::string_view text, const Vector2& position, const Vtn::Color& color);
  /// A debug line between two points of the world.
  virtual void DrawLine(const Vector3& from, const Vector3& to, const Vtn::Color& color);
  /// The same two in fractions of the screen.
  void DrawRectScreen(const Vtn::Rect& rect, const Vtn::Color& color, RndMat* mat,
                      const Vtn::Color* right = nullptr, const Vtn::Color* bottom = nullptr);
  float DrawStringScreen(std::string_view text, const Vector2& position, const Vtn::Color& color);

  // Debug displays.

  bool ShowTimers() const;
  void SetShowTimers(bool show);
  void SetGSTiming(bool timing) { mGSTiming = timing; }
  /// The configured stroke font: element c + 1 lists the strokes of character c. May be null.
  const DataArray* Font() const { return mFont; }

  // The numbers of the local users who have joined.

  /// How many there are.
  int GetUserNumber() const;
  void AddUserNumber(int number);
  void RemoveUserNumber(int number);
  void RemoveAllUserNumbers() { mUserNumbers.fill(kNoUser); }

 protected:
  /// A flare's question, waiting for the frame's depth buffer.
  struct PointTest {
    int x = 0;
    int y = 0;
    uint32_t depth = 0;
    RndFlare* flare = nullptr;
  };

  void SetScreenSize(int width, int height);
  /// Replaces the default objects by those of the classes that are registered now.
  void CreateDefaults();
  bool HasPreClearDraws() const { return !mPreClearDraws.empty(); }
  void DrawPreClear();
  virtual void DoWorldEnd();
  virtual void DoPostProcess();
  /// For a frame without a world.
  void SkipWorld() { mWorldEnded = true; }

  /// Whoever takes them gives their answers.
  std::vector<PointTest> TakePointTests() { return std::exchange(mPointTests, {}); }
  RndOverlay* StatsOverlay() const { return mStatsOverlay; }

 private:
  static constexpr int kNoUser = -1;
  static constexpr int kFramesPerRateSample = 5;

  /// The frames that the rate overlay is averaging.
  struct RateSample {
    float totalMs = 0;
    int framesLeft = kFramesPerRateSample;
    const char* bottleneck = "    ";
  };

  static void InitClasses();
  static void TerminateClasses();
  void ReadConfig(const DataArray* config);
  void SetupFont();
  RndOverlay* TakeOverlay(Symbol name);
  void DeleteDefaults();

  void UpdateRate();
  void UpdateHeap();
  float DrawTimers(float y);
  void OnShowOverlay(Symbol name, bool show, std::optional<float> seconds);
  void OnReflect(DataArray* msg);
  void OnToggleHeap();

  Vtn::Color mClearColor{0.3f, 0.3f, 0.3f, 1};
  int mWidth = 640;
  int mHeight = 480;
  int mBpp = 16;
  int mSync = 1;
  Aspect mAspect = kRegular;
  bool mShowSafeArea = false;
  bool mShrinkToSafeArea = true;

  std::unique_ptr<RndCam> mDefaultCam;
  std::unique_ptr<RndEnviron> mDefaultEnv;
  std::unique_ptr<RndLight> mDefaultLight;
  std::unique_ptr<RndMat> mDefaultMat;
  std::unique_ptr<RndMat> mOverlayMat;

  Timer mFrameTimer;
  bool mDrawing = false;
  bool mWorldEnded = true;
  bool mInGame = false;
  bool mAppDraw = true;
  ProcCounter mProcCounter;
  int mProcCommands = kProcAll;
  int mLastProcCommands = kProcAll;
  std::vector<PostProcessor*> mPostProcessors;
  ObjPtrList<RndDrawable> mPreClearDraws{this};
  std::vector<PointTest> mPointTests;

  /// Each is null when the configuration lacks it.
  RndOverlay* mTimersOverlay = nullptr;
  RndOverlay* mRateOverlay = nullptr;
  RndOverlay* mHeapOverlay = nullptr;
  RndOverlay* mStatsOverlay = nullptr;
  RateSample mRateSample;
  int mShownHeap = 0;
  bool mGSTiming = false;
  DataArrayPtr mFont;
  std::unique_ptr<ParamEdit> mParamEdit;

  std::array<int, 4> mUserNumbers{kNoUser, kNoUser, kNoUser, kNoUser};
};

/// The renderer, for as long as it exists.
extern Rnd* TheRnd;
