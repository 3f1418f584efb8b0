#include "engine/char/clips/CharClipSet.h"

#include "engine/char/clips/CharClip.h"
#include "engine/char/clips/CharClipGroup.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"

DataNode CharClipSet::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharClipSet> kMessages{
      {"randomize_groups", &CharClipSet::RandomizeGroups},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

CharClip* CharClipSet::FindClip(const DataNode& name) {
  if (name.Type() == kDataObject) return name.Obj<CharClip>();
  return Find<CharClip>(name.Str(), false);
}

void CharClipSet::RandomizeGroups() {
  for (CharClipGroup* group : ObjDirItr<CharClipGroup>(this, true)) group->Randomize();
}
