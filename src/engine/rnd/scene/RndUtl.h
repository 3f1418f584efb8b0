#pragma once

// Operations that the scene classes share. See also DebugShapes.h and Resources.h.

#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Geometry.h"
#include "engine/obj/ObjPtr.h"

class RndAnimatable;
class RndDrawable;
class RndGroup;
class RndMat;
class RndMesh;
class RndPollable;
class RndTex;
class RndTransAnim;
class RndTransformable;
struct MatShaderOptions;

// Relations

/// The first T that holds a reference to `object` and passes `test`, or null.
template <class T, class Test>
T* FindHolder(const Vtn::Object* object, Test test) {
  for (ObjRef* ref : object->Refs()) {
    T* holder = dynamic_cast<T*>(ref->RefOwner());
    if (holder && test(*holder)) return holder;
  }
  return nullptr;
}

/// The first group that lists the object, or null.
RndGroup* GroupOwner(const Vtn::Object* object);
/// Whether the object is in the group, or in a group within it.
bool GroupedUnder(const RndGroup* group, const Vtn::Object* object);
/// Whether `inner` is `outer` or is animated by it, however indirectly.
bool AnimContains(const RndAnimatable* outer, const RndAnimatable* inner);
/// The first animator whose target is the object, or null.
RndAnimatable* AnimController(const Vtn::Object* object);
/// Its first material, or null.
RndMat* GetMat(RndDrawable* drawable);

// Orders: whether a comes before b

/// By draw order, then so that those with one material come together, then by name.
bool SortDraws(RndDrawable* a, RndDrawable* b);
/// By name, after the objects that copy a character's pose.
bool SortPolls(const RndPollable* a, const RndPollable* b);

// Bounds, in world space

/// Leaves `box` as it is for a mesh without vertices.
void CalcBox(RndMesh* mesh, Box& box);
/// About the path of the position keys.
void CalcSphere(RndTransAnim* anim, Sphere& sphere);
/// Widens the sphere for the animations of the object and its ancestors.
void AddMotionSphere(RndTransformable* object, Sphere& sphere);
/// Carries the centre of a bounding sphere and keeps its radius. False when there is no sphere.
bool PlaceSphere(const Sphere& local, const Transform& xfm, Sphere& placed);

/// In the mesh's own space. Each face is as likely as any other; a mesh without any gives zeros.
void RandomPointOnMesh(const RndMesh* mesh, Vector3& position, Vector3& normal);

// Transforms

void SetLocalScale(RndTransformable* object, const Vector3& scale);
/// Carries all the keys through `xfm`.
void TransformKeys(RndTransAnim* anim, const Transform& xfm);
/// The field of view along the other side of a picture, which is `ratio` times as long. Radians.
float ConvertFov(float fov, float ratio);

// Materials

/// Whether a material blends by the texture's alpha.
bool TexUsesAlpha(const RndTex* tex);
void PreMultiplyAlpha(Vtn::Color& color);
/// How `owner` draws with `mat`.
MatShaderOptions GetDefaultMatShaderOpts(const Vtn::Object* owner, const RndMat* mat);
/// The whole of Mats for a drawable with one material, which may be null.
void ListOwnMat(const Vtn::Object* owner, RndMat* mat, std::vector<RndMat*>& mats);
