#pragma once

#include <array>

#include "engine/obj/ObjPtr.h"

class RndAnimatable;
class RndGroup;
class UILabel;
class UIPanel;

/// One entry of the help bar, which owns it: a text and the icons of its button. It fades in while
/// it has a text, and cross-fades from one text to another.
class HelpBarWidget {
 public:
  /// Shared by all the entries of a bar. Both count in polls.
  struct Timing {
    int animSpeed = 0;     ///< Frames in a poll.
    int switchFrames = 0;  ///< Between two texts that take turns.
  };

  /// For a guitar, drums and a microphone; or one icon for all, or none.
  using Icons = std::array<ObjPtr<UILabel>, 3>;

  /// Finds the objects of the entry `name` in the bar's scene. Any may be missing.
  void Bind(const UIPanel& bar, std::string_view name, const Timing& timing);

  /// The empty token hides it; with a `next` token, the two take turns. A text to `store` is the
  /// screen's: it gives way to a band event's, and comes back with Restore.
  void Update(Symbol token, bool store, Symbol next);
  void Restore() { Update(mStoredToken, false, mStoredNext); }
  void UpdateAnim();

  bool IsShown() const { return mShown; }
  bool IsEnabled() const { return mEnabled; }
  /// A disabled entry is hidden whatever its text.
  void SetEnabled(bool enabled) { mEnabled = enabled; }

  UILabel* Label() const;
  const Icons& GetIcons() const { return mIcons; }
  /// Where the row of icons starts.
  float IconBaseX() const { return mIconBaseX; }

 private:
  static constexpr int kShownFrame = -5;
  static constexpr int kHiddenFrame = 100;

  void Show(Symbol token);
  void Fade();
  void CrossFade();
  void RefreshLook();

  const Timing* mTiming = nullptr;
  ObjPtr<RndGroup> mGroup;
  ObjPtr<UILabel> mLabel;
  Icons mIcons = {ObjPtr<UILabel>(), ObjPtr<UILabel>(), ObjPtr<UILabel>()};
  ObjPtr<RndAnimatable> mInAnim;  ///< Takes the place of fading.
  ObjPtr<RndAnimatable> mUpdateAnim;
  float mIconBaseX = 0;

  bool mEnabled = true;
  bool mShown = false;
  int mFadeFrame = kHiddenFrame;
  bool mSwitching = false;
  int mSwitchFrame = 0;

  Symbol mToken;
  Symbol mPendingToken;
  int mPendingPolls = 0;
  Symbol mStoredToken;
  Symbol mStoredNext;
};
