#pragma once

#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"

/// Reads a name from `reader`'s record and finds it in `dir`, or without one in the reader's own
/// directory. A name that no T has is reported.
template <class T>
T* ReadObject(BinStream& in, const Vtn::Object* reader, ObjectDir* dir = nullptr) {
  const String name = in.ReadName();
  if (!dir) dir = reader->Dir();
  if (!dir || name.empty()) return nullptr;
  T* object = dir->Find<T>(name, false);
  if (!object) Warn("%s couldn't find %s in %s", PathName(reader), name, PathName(dir));
  return object;
}
