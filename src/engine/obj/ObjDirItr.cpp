#include "engine/obj/ObjDirItr.h"

ObjDirItrBase::ObjDirItrBase(ObjectDir* dir, bool subdirs, ObjCast cast)
    : mTop(dir), mDir(dir), mSubDirs(subdirs), mCast(cast) {
  Advance();
}

void ObjDirItrBase::Advance() {
  mTyped = nullptr;
  while (mDir && !mTyped) {
    if (Vtn::Object* object = mDir->ObjectAfter(mName)) {
      mName = object->Name();
      mTyped = mCast(object);
    } else {
      mName.clear();
      mDir = mSubDirs ? mTop->NextSubDir(mSubDirCursor) : nullptr;
    }
  }
}
