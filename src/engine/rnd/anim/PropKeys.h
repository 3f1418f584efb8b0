#pragma once

#include <memory>
#include <optional>

#include "engine/math/Color.h"
#include "engine/math/Quat.h"
#include "engine/rnd/anim/RefKeys.h"

class RndTransformable;

using ObjectStage = ObjPtr<Vtn::Object>;
using ObjKeys = RefKeys<Vtn::Object>;

/// A track of a property animator, which owns it: the keys of one property of one object. There is
/// a subclass for each type of value, in TypedPropKeys.h.
class PropKeys {
 public:
  // Scene records use the numbers of the first two.
  enum AnimKeysType : int { kFloat, kColor, kObject, kBool, kQuat, kVector3 };
  enum Interpolation : int { kStep, kLinear, kSpline, kSlerp };
  /// The paths that are not properties: a transformable's "rotation", "scale" and "position", and a
  /// directory's "event", whose keys are triggers for the animator to fire.
  enum ExceptionID : int { kNoException, kTransQuat, kTransScale, kTransPos, kDirEvent };

  /// Null for an unknown type. `owner` hears in its Replace what becomes of the target.
  static std::unique_ptr<PropKeys> Create(AnimKeysType type, Vtn::Object* owner,
                                          Vtn::Object* target);
  static ExceptionID PropExceptionID(const Vtn::Object* target, const DataArray* path);

  PropKeys(const PropKeys&) = delete;
  virtual ~PropKeys() = default;

  /// Safe on a dying target.
  Vtn::Object* Target() const { return mTarget.Target(); }
  /// Drops a path that the new target does not have.
  void SetTarget(Vtn::Object* target);
  DataArray* Prop() const { return mProp; }
  /// Ignores anything but an array.
  void SetProp(const DataNode& path);
  AnimKeysType KeysType() const { return mKeysType; }
  Interpolation GetInterpolation() const { return mInterpolation; }
  ExceptionID Exception() const { return mException; }

  /// Writes the value at a frame to the target. Tracks do not blend with what is there.
  void SetFrame(float frame);
  /// Records the target's value in the key at `frame`, made if need be, and returns its index; -1
  /// without a target and a path.
  int SetKey(float frame);
  /// A key keeps its value when the target has none to give.
  virtual void SetToCurrentVal(int index) = 0;
  /// The copy goes after all keys at that frame.
  virtual void CloneKey(int index) = 0;
  /// Returns how many are left.
  virtual int RemoveKey(int index) = 0;
  virtual int NumKeys() const = 0;
  virtual bool FrameFromIndex(int index, float& frame) const = 0;
  virtual float EndFrame() const = 0;

  /// `rev` is the revision of the animator's record.
  void Load(BinStream& in, int rev);
  /// Writes the keys alone, as the newest record holds them.
  virtual void Save(BinStream& out) const = 0;
  /// Takes the interpolation and, from a track of the same type, the keys.
  void Copy(const PropKeys& from);

  // Each is null for a track of another type.
  virtual Keys<float>* AsFloatKeys() { return nullptr; }
  virtual Keys<Vtn::Color>* AsColorKeys() { return nullptr; }
  virtual ObjKeys* AsObjectKeys() { return nullptr; }
  virtual Keys<bool>* AsBoolKeys() { return nullptr; }
  virtual Keys<Vtn::Quat>* AsQuatKeys() { return nullptr; }
  virtual Keys<Vector3>* AsVector3Keys() { return nullptr; }

  // The value at a frame. A track of another type answers a neutral one, or none.
  virtual std::optional<float> FloatAt(float) const { return 0.0f; }
  virtual std::optional<Vtn::Color> ColorAt(float) const { return kBlack; }
  virtual Vtn::Object* ObjectAt(float) const { return nullptr; }
  virtual bool BoolAt(float) const { return false; }
  virtual std::optional<Vtn::Quat> QuatAt(float) const { return std::nullopt; }
  virtual std::optional<Vector3> Vector3At(float) const { return std::nullopt; }

 protected:
  static constexpr Vtn::Color kBlack{0, 0, 0, 1};

  PropKeys(AnimKeysType type, Vtn::Object* owner, Vtn::Object* target);

  Vtn::Object* Owner() const { return mTarget.RefOwner(); }
  bool IsBound() const { return mTarget && mProp; }
  /// The target, when this track is the exception `id` and the target is a transformable.
  RndTransformable* TransFor(ExceptionID id) const { return mException == id ? mTrans : nullptr; }

 private:
  /// Called only with a target and a path.
  virtual void Apply(float frame) = 0;
  virtual int AddPlaceholder(float frame) = 0;
  virtual void LoadKeys(BinStream& in, int rev) = 0;
  virtual void CopyKeys(const PropKeys& from) = 0;

  int FindKey(float frame) const;
  void LoadProp(BinStream& in);
  void SetPropExceptionID();

  ObjOwnerPtr<Vtn::Object> mTarget;
  DataArrayPtr mProp;
  AnimKeysType mKeysType = kFloat;
  Interpolation mInterpolation = kLinear;
  ExceptionID mException = kNoException;
  RndTransformable* mTrans = nullptr;  ///< The target, cast once.
};
