#pragma once

#include <vector>

#include "engine/ui/widgets/UIButton.h"
#include "game/hud/widgets/DuviTextComp.h"

class RndAnimatable;
class RndEnviron;
class RndMesh;
class RndTransAnim;

/// The game's menu button: a text over its resource's scene. The text has a colour for each state
/// and grows to its panel's "focus_scale" with the focus, and the button's type names animations of
/// the scene. It lives in a panel's scene.
class DuviButton : public UIButton, public DuviTextComp {
 public:
  OBJ_CLASS_NAME("DuviButton")

  /// Seconds that the text takes to grow.
  static inline float sAnimDuration = 0.25f;

  static void Init();

  DuviButton();
  ~DuviButton() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override { UIButton::Load(in); }
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Enter() override;
  void Update() override;
  void SetState(State state) override;
  /// While this is set, the button rests in the selected state instead of the normal one.
  virtual void SetSelected(bool selected);

  // By the type's key: "focus_anim_loop", "focus_anim", "enter_anim" or "exit_anim".
  virtual void PlayAnim(const String& name);
  virtual void StopAnim(const String& name);
  virtual bool IsAnimPlaying(const String& name);

  void DrawShowing() override;
  void Highlight() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;
  void UpdateMat(RndMat* mat) override { Tint(mat, GetState()); }

 private:
  /// One button's time in an animation that all the buttons of its resource share.
  struct AnimPlayer {
    String name;
    float startSeconds = 0;
    bool loop = false;
    bool playing = false;
    RndAnimatable* anim = nullptr;

    void Play();
    void Stop() { playing = false; }
    void Poll() const;
  };

  void LoadUpToRev7(BinStream& in, int rev);
  void LoadRev8To13(BinStream& in, int rev);

  /// The object of the resource's scene that the type names under `key`, or null.
  template <class T>
  T* FindLinked(Symbol key) const;
  AnimPlayer* FindPlayer(const String& name);
  float TextScale() const;
  /// Moves the resource's scene to where this button is.
  void SyncMeshes();
  void DrawScene();
  /// What the button shows besides its text.
  std::vector<RndDrawable*> Decorations() const;

  float mScaleStartSeconds = 0;
  ObjPtr<RndMesh> mTextMesh{this};
  RndTransAnim* mSelectingAnim = nullptr;
  RndEnviron* mTextEnv = nullptr;
  std::vector<AnimPlayer> mPlayers;
  bool mSelected = false;
  int mLoadRev = 0;
};
