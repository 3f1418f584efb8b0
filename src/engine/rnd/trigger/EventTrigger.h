#pragma once

#include <array>
#include <vector>

#include "engine/rnd/scene/RndAnimatable.h"

class RndDrawable;
class TriggerSound;

/// What a scene does when something happens: it starts animations, calls into proxies, plays
/// sounds, shows and hides things, and runs its script type's "trigger" handler, in that order. It
/// lives in a scene and listens to the events that the scene broadcasts.
///
/// Other events can switch it on and off, or complete it. Triggers chained by their next link are
/// alternatives, of which one acts each time.
class EventTrigger : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("EventTrigger")

  /// How an alternative is chosen. Scene records and scripts use these numbers.
  enum TriggerOrder : int { kOrderRandom = 0, kOrderInTurn = 1 };

  /// An animation to start. See RndAnimatable::Animate.
  struct Anim {
    explicit Anim(Vtn::Object* owner) : anim(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Load(BinStream& in, int rev);

    void Play() const;
    /// Takes the rate, range and looping of the animatable.
    void ResetAnim();
    /// Whether it only jumps to a frame.
    bool OneShot() const { return enable && type == "range" && start == end; }

    ObjPtr<RndAnimatable> anim;
    float blend = 0;
    bool wait = false;
    float delay = 0;
    bool enable = false;  ///< Plays by the fields below, and not by the animatable's own settings.
    RndAnimatable::Rate rate = RndAnimatable::k30Fps;
    float start = 0;
    float end = 0;
    float period = 0;
    float scale = 1;
    Symbol type = "range";
  };

  /// A message for a proxy, and a trigger inside it to fire. Either may be empty.
  struct ProxyCall {
    explicit ProxyCall(Vtn::Object* owner) : proxy(owner), event(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Load(BinStream& in, int rev);

    ObjPtr<ObjectDir> proxy;
    Symbol call;
    ObjPtr<EventTrigger> event;
  };

  struct HideDelay {
    explicit HideDelay(Vtn::Object* owner) : hide(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Load(BinStream& in, int rev);

    void Start() const;

    ObjPtr<RndDrawable> hide;
    float delay = 0;  ///< Seconds of the song.
  };

  /// Registers the class and the script function {cleanup_triggers dir}.
  static void Init();
  static void Terminate();
  /// Tidies a directory and its subdirectories: normalises the names of trigger events, folds
  /// animation filters into the triggers that alone use them, and merges triggers that listen
  /// alike.
  static void Cleanup(ObjectDir* dir);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  /// Makes this trigger or one of its alternatives act, enabled or not.
  virtual void Trigger();
  void TriggerSelf();
  /// The names that an editor offers as events. They restrict nothing.
  virtual DataArray* SupportedEvents();
  /// Called after a script has changed the animations.
  virtual void CheckAnims() {}

  /// Subscribes to the directory, if that is a message source, and then also enables the trigger.
  void RegisterEvents();
  void UnregisterEvents();

 protected:
  ObjList<Anim>& Anims() { return mAnims; }
  /// Change these only while unregistered.
  std::vector<Symbol>& TriggerEvents() { return mEvents[kTriggerEvents]; }

 private:
  enum EventList : int {
    kTriggerEvents,
    kEnableEvents,
    kDisableEvents,
    kWaitForEvents,
    kNumEventLists
  };

  template <EventList kList>
  bool SyncEvents(DataNode& value, DataArray* path, int index, PropOp op);
  void LoadEffects(BinStream& in, int rev);
  EventTrigger* ChooseAlternative();
  void CallProxy(const ProxyCall& call);

  void OnTrigger();
  void OnWaitFor();
  DataArrayPtr OnProxyCalls() const;
  void OnValidate() const;

  void NormalizeEventNames();
  void FoldFilters();
  /// Takes over the effects of `other`, and the references to it.
  void Absorb(EventTrigger& other);

  std::array<std::vector<Symbol>, kNumEventLists> mEvents;
  ObjList<Anim> mAnims{this};
  ObjList<ProxyCall> mProxyCalls{this};
  ObjPtrList<TriggerSound> mSounds{this};
  ObjPtrList<RndDrawable> mShows{this};
  ObjList<HideDelay> mHideDelays{this};
  ObjPtr<EventTrigger> mNextLink{this};
  TriggerOrder mTriggerOrder = kOrderRandom;

  int mLastAlternative = -1;
  bool mEnabled = true;
  bool mArmed = false;  ///< Triggered, and waiting for one of the wait-for events.
  bool mFiringProxyEvent = false;
};
