#include "engine/os/load/Loader.h"

#include "engine/os/load/LoadMgr.h"

Loader::Loader(const FilePath& path, LoaderPos pos) : mPath(path), mPos(pos) {
  TheLoadMgr->Register(*this);
}

Loader::~Loader() {
  if (TheLoadMgr) TheLoadMgr->Unregister(*this);
}
