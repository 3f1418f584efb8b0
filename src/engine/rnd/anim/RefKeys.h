#pragma once

#include "engine/math/Keys.h"
#include "engine/obj/ObjPtr.h"
#include "engine/os/BinStream.h"

/// Objects do not blend: the earlier one holds until the later one's frame.
template <class T>
void Interp(const ObjPtr<T>& a, const ObjPtr<T>& b, float t, T*& out) {
  out = t >= 1 ? b : a;
}

/// A key list of references to objects. Every one of them is held for the list's owner, whatever is
/// assigned to the list.
template <class T>
class RefKeys : public Keys<ObjPtr<T>, T*> {
 public:
  explicit RefKeys(Vtn::Object* owner) : mOwner(owner) {}
  RefKeys(const RefKeys&) = default;
  RefKeys& operator=(const RefKeys& other) {
    if (this == &other) return *this;
    this->clear();
    for (const auto& key : other) Append(key.value, key.frame);
    return *this;
  }

  int Add(T* object, float frame, bool replace) {
    return Keys<ObjPtr<T>, T*>::Add({mOwner, object}, frame, replace);
  }

  /// `readObject()` takes one key's object from the stream.
  template <class ReadObject>
  void Load(BinStream& in, ReadObject readObject) {
    constexpr int kSmallestKey = sizeof(int32_t) + sizeof(float);
    this->clear();
    for (int left = in.ReadCount(kSmallestKey); left > 0; --left) {
      T* object = readObject();
      Append(object, in.Get<float>());
    }
  }

 private:
  void Append(T* object, float frame) { this->push_back({{mOwner, object}, frame}); }

  Vtn::Object* mOwner = nullptr;
};
