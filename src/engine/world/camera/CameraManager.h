#pragma once

#include <map>
#include <memory>
#include <vector>

#include "engine/obj/ObjPtr.h"

class CamShot;
class FreeCamera;
class WorldDir;

/// Chooses and plays a venue's camera shots. Each category is shuffled once, from a seed that
/// scripts set, and then used least recently picked first: the same seed and requests give the same
/// shots on every machine. The venue owns it and passes it messages.
class CameraManager {
 public:
  /// A condition on a shot.
  struct PropertyFilter {
    DataNode property;  ///< A name, a path, "flags_exact" or "flags_any".
    DataNode match;     ///< A value, or an array of which any will do.
    int mask = -1;      ///< Of the shot's flags.
  };
  using Filters = std::vector<PropertyFilter>;

  /// Takes effect at the next SyncObjects.
  static inline int sSeed = 0;

  explicit CameraManager(WorldDir* world);
  ~CameraManager();

  DataNode Handle(DataArray* msg, bool warn);
  /// Files the venue's shots under their categories.
  void SyncObjects();

  /// The first acceptable shot, which goes to the back of its category; or null.
  CamShot* FindCameraShot(Symbol category, const Filters& filters);
  /// Finds a shot and, unless it is playing, makes it the next.
  CamShot* PickCameraShot(Symbol category, const Filters& filters);
  /// Makes it the next, even if it is playing. The free camera blocks this and PickCameraShot.
  void ForceCameraShot(CamShot* shot);
  CamShot* CurrentShot() const { return mCurrentShot; }
  CamShot* NextShot() const { return mNextShot; }

  void StartNextShot();
  /// Poses the camera. A shot plays on until another starts.
  void Poll();

  /// Steps the free camera from off to flying to frozen, and returns whether it is now on.
  bool ToggleFreeCam(int userNum);
  bool FreeCamActive() const;

 private:
  void StartShot(CamShot* shot);
  void CycleShot();
  void OnIterateShot(DataArray* msg);
  FreeCamera& FreeCam();

  WorldDir* mWorld = nullptr;
  /// A deleted shot leaves a gap. No category is ever removed, so scripts may run during a walk.
  std::map<Symbol, std::vector<ObjPtr<CamShot>>> mCategories;
  ObjPtr<CamShot> mNextShot;
  ObjPtr<CamShot> mCurrentShot;
  double mStartTime = 0;  ///< On the clock of the current shot's units.
  std::unique_ptr<FreeCamera> mFreeCam;
};
