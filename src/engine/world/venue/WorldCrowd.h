#pragma once

#include <list>
#include <memory>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/world/venue/CrowdRotate.h"

class Character;
class CrowdImpostors;
class RndEnviron;
class RndMesh;
class RndMultiMesh;

/// An audience: many members of a few character types, scattered over a mesh. Each type is drawn
/// once a frame into a picture, which flat impostors then show; a few members, chosen by the camera
/// shot, are drawn as the character itself. Lives in a venue.
class WorldCrowd : public RndDrawable, public RndPollable {
 public:
  OBJ_CLASS_NAME("WorldCrowd")

  /// The index of a type, and that of a member among all of that type.
  using MemberId = std::pair<int, int>;

  /// What is authored of a character type.
  struct CharDef {
    explicit CharDef(Vtn::Object* owner) : character(owner) {}

    /// From the ground to a member's transform.
    Vector3 Lift() const { return {0, 0, height / 2}; }

    ObjPtr<Character> character;
    float height = 75;
    float density = 1;  ///< Its share of the members, relative to the other types'.
    float radius = 10;  ///< The largest of all types keeps the members apart.
  };

  /// A member that is drawn as a character.
  struct Member3D {
    Transform xfm;
    int index = 0;
  };

  /// A character type and its members.
  struct CharData {
    explicit CharData(Vtn::Object* owner);
    ~CharData();

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    CharDef def;
    std::unique_ptr<RndMesh> billboard;
    /// Draws the billboard for each impostor that shows. Null while there is no character.
    std::unique_ptr<RndMultiMesh> impostors;
    std::list<Transform> hidden;      ///< Those that the fullness leaves out, the latest first.
    std::vector<Member3D> members3D;  ///< By index.
    int num3DShown = 0;
  };

  WorldCrowd();
  ~WorldCrowd() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;

  void DrawShowing() override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  void Mats(std::vector<RndMat*>& mats) override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;
  void CollideList(const Segment&, std::vector<Collision>&) override {}

  void Poll() override;
  void Enter() override;
  void Exit() override;
  void ListPollChildren(std::vector<RndPollable*>& children) const override;

  const ObjList<CharData>& Characters() const { return mCharacters; }
  /// Places the members anew, with the program's shared random numbers.
  void Rebuild();
  int RebuildCount() const { return mRebuildCount; }

  /// The shares, from 0 to 1, of the impostors and of the 3D members that show.
  void SetFullness(float impostors, float characters);
  float ImpostorFullness() const { return mImpostorFullness; }
  float Fullness3D() const { return mFullness3D; }
  /// Makes these the 3D members. Those that do not exist are passed over.
  void Set3DCharList(std::span<const MemberId> members);
  /// Counts among the impostors that show.
  std::optional<MemberId> FindMember(const Transform* instance) const;

  void SetRotate(CrowdRotate rotate) { mRotate = rotate; }
  /// 0, or 1 for pictures of half the size.
  void SetLod(int lod);

 private:
  template <class Visit>
  void ForEachCharacter(Visit visit) const;
  void OnSetPlacementMesh(RndMesh* mesh);
  void OnIterateFrac(DataArray* msg);
  void LoadMembers(BinStream& in, int rev);
  /// Starts each type afresh, without members.
  void CreateMeshes();
  void PlaceMembers();

  Vtn::Matrix3 MemberRotation() const;
  static void Draw3DMembers(const CharData& type, const Vtn::Matrix3& rotation);
  /// As many types as there is room for pictures.
  void DrawImpostors(std::span<CharData*> types, const Vtn::Matrix3& rotation);

  ObjPtr<RndMesh> mPlacementMesh{this};
  ObjList<CharData> mCharacters{this};
  int mNum = 0;  ///< How many members a rebuild tries to place.
  CrowdRotate mRotate = kCrowdRotateNone;
  bool mShow3DOnly = false;
  float mFullness3D = 1;
  float mImpostorFullness = 1;
  int mLod = 0;
  ObjPtr<RndEnviron> mEnviron{this};  ///< Lights the pictures.
  int mRebuildCount = 0;
  std::shared_ptr<CrowdImpostors> mImpostors;
};
