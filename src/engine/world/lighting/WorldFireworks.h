#pragma once

#include <list>
#include <memory>

#include "engine/math/Color.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndDir;
class Rocket;
class RocketPool;
class Sequence;

/// A place from which rockets go up, along its z axis, when a script says "launch". It lives in a
/// venue. All launchers share one small pool of rockets.
class WorldFireworks : public RndDrawable, public RndTransformable, public RndPollable {
 public:
  OBJ_CLASS_NAME("WorldFireworks")

  /// Draws the flares of every launcher's bursts. The venue calls it once in a frame.
  static void DrawClass();

  WorldFireworks();
  ~WorldFireworks() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Highlight() override { RndTransformable::Highlight(); }

  void Enter() override;
  void Poll() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  void DrawShowing() override;

  /// Does nothing while every rocket is in the air.
  void Launch();
  /// Oldest first.
  const std::list<Rocket>& RocketsInFlight() const { return mRockets; }

 private:
  void InitResources();
  void FreeRockets();

  // Each burst draws the colours of its sparks from between these.
  Vtn::Color mStartColorLow;
  Vtn::Color mStartColorHigh;
  Vtn::Color mEndColorLow;
  Vtn::Color mEndColorHigh;
  ObjPtr<Sequence> mLaunchSeq{this};
  ObjPtr<Sequence> mExplodeSeq{this};
  ObjDirPtr<RndDir> mResources;
  std::shared_ptr<RocketPool> mPool;  ///< Null until there are resources to make it from.
  std::list<Rocket> mRockets;
};
