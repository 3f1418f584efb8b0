#pragma once

#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/os/input/JoypadData.h"
#include "engine/system/Timer.h"

class JoypadClient;
class RndCam;
class RndEnviron;
class UIComponent;
class UIPanel;
class UIResource;
class UIScreen;

/// What the application hooks into the manager. Its Handle is offered every message first.
class UISink : public virtual Vtn::Object {
 public:
  /// While true, a transition does not go on to its new screen.
  virtual bool IsBlockingTransition() { return false; }
};

/// Moves the interface from screen to screen, and keeps its clock, camera, lighting and the looks
/// of its widgets. Scripts know it as "ui", and that section of the configuration is its type.
///
/// Input and the widgets' announcements (UIMsgs.h) all come to its Handle, and go to the first that
/// takes them of the sink, the manager, its script handlers and the current screen.
class UIManager : public Vtn::Object {
 public:
  enum TransitionState : int {
    kIdle = 0,
    kGoing = 1,     ///< The current screen exits while the transition screen loads.
    kEntering = 2,  ///< The current screen enters; the transition screen is the one it replaced.
    kPopping = 3,   ///< The current screen exits, to uncover the top of the push stack.
  };

  /// Makes TheUI and registers the interface's classes, after the renderer has started. From then
  /// on scenes can be loaded and drawn, and other widget classes can be added.
  static void Create();
  static void Destroy();
  /// Starts to take input and runs the "init" handler, which makes the screens and panels: call it
  /// once all their classes are registered.
  static void Init();
  /// Has every panel let go of what it loaded, as the program is about to end.
  static void UnloadPanels();
  /// Unloads and deletes every screen and panel of the main directory.
  static void Terminate();

  ~UIManager() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll();
  void Draw();
  void SetSink(UISink* sink);

  // Screens

  /// `force` goes even to the current screen. `back` picks the scenes' backward transitions.
  void GotoScreen(UIScreen* screen, bool force = false, bool back = false);
  /// The current screen stays up beneath the new one, polled and drawn.
  void PushScreen(UIScreen* screen);
  /// Returns to the top of the push stack, and from there goes on to `screen` if one is given.
  void PopScreen(UIScreen* screen = nullptr);
  /// Goes to `screen`, by way of a pop if anything is pushed.
  void ResetScreen(UIScreen* screen);
  void CancelTransition();

  UIScreen* CurrentScreen() const { return mCurrentScreen; }
  UIScreen* TransitionScreen() const { return mTransitionScreen; }
  /// From the bottom up.
  const ObjPtrList<UIScreen>& PushedScreens() const { return mPushedScreens; }
  UIScreen* BottomScreen() const;
  TransitionState GetTransitionState() const { return mState; }
  bool InTransition() const { return mState != kIdle; }
  /// Whether the latest transition goes back.
  bool WentBack() const { return mWentBack; }
  bool GetHomeMenuAllowed() const;

  // Input

  UIPanel* FocusPanel() const;
  UIComponent* FocusComponent() const;
  bool InComponentSelect() const;
  /// With `autoRepeat`, a held direction is pressed again and again.
  void UseJoypad(bool use, bool autoRepeat);
  /// Whether up and down stand in for left and right, as a strum bar must.
  bool OverloadHorizontalNav(JoypadAction action, JoypadButton button, Symbol controllerType) const;

  // The look

  RndCam* Cam() const { return mCam.get(); }
  RndEnviron* Env() const { return mEnv.get(); }
  /// The entry "color_presets".
  DataArray* ColorPresets() const;
  /// Makes the resources that "objects" <className> configures for a class and its types.
  void InitResources(Symbol className);
  /// That of the component's type, else that of its class; null when neither names a file.
  std::shared_ptr<UIResource> Resource(const UIComponent* component) const;

 private:
  UIManager();

  void CreateCamera(const DataArray* config);
  void CreateEnvironment(const DataArray* config);
  std::shared_ptr<UIResource> FindResource(const UIComponent* component, bool ofType) const;
  /// Calls `visit` for each pushed screen from the bottom up, and then for the current one.
  template <class Visit>
  void ForEachScreen(Visit visit);

  void PollGoing();
  void PollPopping();
  void PollEntering();
  void Uncover();
  bool SwallowsInput(const DataArray* msg) const;

  bool OnIsResource(std::string_view file, std::optional<Symbol> className) const;
  void OnForEachScreen(DataArray* msg);

  TransitionState mState = kIdle;
  bool mWentBack = false;
  bool mReportCancels = false;
  ObjPtrList<UIScreen> mPushedScreens{this};
  ObjPtr<UIScreen> mCurrentScreen{this};
  ObjPtr<UIScreen> mTransitionScreen{this};
  /// The popped screen, which stays in sight while the one beneath it only gives way to another.
  ObjPtr<UIScreen> mCover{this};
  ObjPtr<UISink> mSink{this};

  std::unique_ptr<JoypadClient> mJoypadClient;
  bool mOverloadHorizontalNav = false;

  std::vector<std::shared_ptr<UIResource>> mResources;  ///< By UIResource::Compare.
  std::unique_ptr<RndCam> mCam;
  std::unique_ptr<RndEnviron> mEnv;
  Timer mClock;
};

extern UIManager* TheUI;
