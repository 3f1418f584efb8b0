#include "engine/obj/MergeDirs.h"

#include "engine/obj/ObjDirItr.h"

namespace {

/// `dir` is where an object without a namesake moves to.
void MergeObject(Vtn::Object* from, Vtn::Object* to, ObjectDir* dir, MergeFilter& filter) {
  if (to && to != from) from->ReplaceRefs(to);
  const MergeFilter::Action action = filter.Filter(from, to);
  if (action == MergeFilter::kKeep || to == from) return;
  if (!to) {
    from->SetName(String(from->Name()), dir);
  } else {
    to->Copy(from,
             action == MergeFilter::kMerge ? Vtn::Object::kCopyMerge : Vtn::Object::kCopyDeep);
  }
}

void RedirectSubDirRefs(ObjectDir* from, ObjectDir* to) {
  int cursor = 0;
  while (ObjectDir* subDir = from->NextSubDir(cursor)) subDir->ReplaceRefs(to);
}

}  // namespace

void MergeDirs(ObjectDir* from, ObjectDir* to, MergeFilter& filter, bool subdirs) {
  MergeObject(from, to, to, filter);
  to->GetTypeProps().Overlay(from->GetTypeProps());
  if (subdirs) RedirectSubDirRefs(from, to);
  for (Vtn::Object* object : ObjDirItr<Vtn::Object>(from, subdirs)) {
    if (object != from) MergeObject(object, to->FindObject(object->Name()), to, filter);
  }
}

void ReserveToFit(ObjectDir* from, ObjectDir* to, int extra) {
  to->Reserve(to->NumObjects() + from->NumObjects() + extra);
}
