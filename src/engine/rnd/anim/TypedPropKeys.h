#pragma once

// The tracks of a property animator, one class for each type of value. A value query gives nothing
// where the keys and the interpolation define none, and the track then writes nothing.

#include "engine/os/MathStream.h"
#include "engine/rnd/anim/PropKeys.h"

/// What the tracks do alike, whatever their key list.
template <class List>
class TypedPropKeys : public PropKeys {
 public:
  void CloneKey(int index) override {
    if (!IsBound() || !HasKey(index)) return;
    const auto key = mKeys[index];
    mKeys.Add(key.value, key.frame, false);
  }
  int RemoveKey(int index) override {
    if (HasKey(index)) mKeys.erase(mKeys.begin() + index);
    return NumKeys();
  }
  int NumKeys() const override { return static_cast<int>(mKeys.size()); }
  bool FrameFromIndex(int index, float& frame) const override {
    if (HasKey(index)) frame = mKeys[index].frame;
    return HasKey(index);
  }
  float EndFrame() const override { return mKeys.LastFrame(); }

 protected:
  TypedPropKeys(AnimKeysType type, Vtn::Object* owner, Vtn::Object* target, List keys = {})
      : PropKeys(type, owner, target), mKeys(keys) {}

  List mKeys;

 private:
  bool HasKey(int index) const { return index >= 0 && index < NumKeys(); }
  void CopyKeys(const PropKeys& from) override {
    if (const auto* same = dynamic_cast<const TypedPropKeys*>(&from)) {
      mKeys = same->mKeys;
    } else {
      mKeys.clear();
    }
  }
};

/// A track of plain values.
template <class Value>
class ValuePropKeys : public TypedPropKeys<Keys<Value>> {
 public:
  void Save(BinStream& out) const override { out << this->mKeys; }

 protected:
  using TypedPropKeys<Keys<Value>>::TypedPropKeys;

 private:
  void LoadKeys(BinStream& in, int) override { in >> this->mKeys; }
};

/// Sets a number.
class FloatKeys final : public ValuePropKeys<float> {
 public:
  FloatKeys(Vtn::Object* owner, Vtn::Object* target) : ValuePropKeys(kFloat, owner, target) {}

  std::optional<float> FloatAt(float frame) const override;
  void SetToCurrentVal(int index) override;
  Keys<float>* AsFloatKeys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add(0, frame, false); }
};

/// Sets a colour as 0xBBGGRR, so alpha is lost.
class ColorKeys final : public ValuePropKeys<Vtn::Color> {
 public:
  ColorKeys(Vtn::Object* owner, Vtn::Object* target) : ValuePropKeys(kColor, owner, target) {}

  std::optional<Vtn::Color> ColorAt(float frame) const override;
  void SetToCurrentVal(int index) override;
  Keys<Vtn::Color>* AsColorKeys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add(kBlack, frame, false); }
};

/// Sets a switch. Each key holds until the next, whatever the interpolation.
class BoolKeys final : public ValuePropKeys<bool> {
 public:
  BoolKeys(Vtn::Object* owner, Vtn::Object* target) : ValuePropKeys(kBool, owner, target) {}

  bool BoolAt(float frame) const override;
  void SetToCurrentVal(int index) override;
  Keys<bool>* AsBoolKeys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add(false, frame, false); }
};

/// Sets a transformable's "rotation", and keeps its scale.
class QuatKeys final : public ValuePropKeys<Vtn::Quat> {
 public:
  QuatKeys(Vtn::Object* owner, Vtn::Object* target) : ValuePropKeys(kQuat, owner, target) {}

  std::optional<Vtn::Quat> QuatAt(float frame) const override;
  void SetToCurrentVal(int index) override;
  Keys<Vtn::Quat>* AsQuatKeys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add({0, 0, 0, 0}, frame, false); }
};

/// Sets a transformable's "position" or "scale".
class Vector3Keys final : public ValuePropKeys<Vector3> {
 public:
  Vector3Keys(Vtn::Object* owner, Vtn::Object* target) : ValuePropKeys(kVector3, owner, target) {}

  std::optional<Vector3> Vector3At(float frame) const override;
  void SetToCurrentVal(int index) override;
  Keys<Vector3>* AsVector3Keys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add({}, frame, false); }
};

/// Sets an object, or holds the triggers of a directory's "event". Each key holds until the next.
class ObjectKeys final : public TypedPropKeys<ObjKeys> {
 public:
  ObjectKeys(Vtn::Object* owner, Vtn::Object* target)
      : TypedPropKeys(kObject, owner, target, ObjKeys(owner)) {}

  Vtn::Object* ObjectAt(float frame) const override;
  void SetToCurrentVal(int index) override;
  void Save(BinStream& out) const override;
  ObjKeys* AsObjectKeys() override { return &mKeys; }

 private:
  void Apply(float frame) override;
  int AddPlaceholder(float frame) override { return mKeys.Add(nullptr, frame, false); }
  void LoadKeys(BinStream& in, int rev) override;
};
