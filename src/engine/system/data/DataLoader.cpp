#include "engine/system/data/DataLoader.h"

#include "engine/os/load/LoadMgr.h"

void DataLoader::Register() {
  TheLoadMgr->RegisterFactory("dta",
                              [](const FilePath& path, LoaderPos pos) -> std::unique_ptr<Loader> {
                                return std::make_unique<DataLoader>(path, pos);
                              });
}

void DataLoader::PollLoading() {
  mData = DataReadFile(Path(), true, mOrigin);
  mLoaded = true;
}
