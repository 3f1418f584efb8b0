#pragma once

#include <memory>
#include <vector>

#include "engine/rnd/PostProcessor.h"
#include "engine/world/lighting/Spotlight.h"

/// Gathers the spotlights while the world is drawn, and draws them at its end, when everything that
/// can hide a beam is there. One is always selected: the default one, or the one that a venue holds
/// so that its presets can dim the rig and thicken the haze. Drawing a drawer selects it.
class SpotlightDrawer : public RndDrawable, public PostProcessor {
 public:
  OBJ_CLASS_NAME("SpotlightDrawer")

  /// Factors of every spotlight's colour.
  struct Levels {
    float total = 1;
    float baseIntensity = 1;   ///< For the lamps and the floor spots.
    float smokeIntensity = 1;  ///< For the beams.
  };

  /// Null outside Init and Terminate.
  static inline SpotlightDrawer* sCurrent = nullptr;

  /// Registers the class and selects the default drawer. After the renderer's Init.
  static void Init();
  static void Terminate();

  /// Takes a spotlight into this picture of the world.
  static void DrawLight(Spotlight* spotlight);
  static void ClearLights();
  /// The radii of an NG beam, at the lamp and at the far end.
  static Vector2 NGRadii(const Spotlight::BeamDef& beam);

  ~SpotlightDrawer() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void DrawShowing() override { Select(); }
  void EndWorld() override;
  /// Before any pass that takes the picture.
  float Priority() const override { return 0; }

  /// Whether beams are built in the NG style.
  virtual bool IsNG() const { return false; }
  void Select();
  void Deselect();

  const Levels& GetLevels() const { return mLevels; }
  void SetLevels(const Levels& levels) { mLevels = levels; }

 private:
  static void DrawParts(void (Spotlight::*part)(), float level);

  static std::unique_ptr<SpotlightDrawer> sDefault;
  static inline std::vector<Spotlight*> sLights;
  static inline std::vector<Spotlight*> sLightCans;

  Levels mLevels;
};
