#include "game/menus/bandselect/LogoProvider.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/data/DataFile.h"
#include "game/band/tour/DuviData.h"

std::unique_ptr<LogoProvider> LogoProvider::sInstance;

void LogoProvider::Init() { sInstance = std::make_unique<LogoProvider>(); }

void LogoProvider::Terminate() { sInstance.reset(); }

LogoProvider::LogoProvider() : mTex(New<RndTex>()), mMat(New<RndMat>()) {
  SetName("logo_provider", ObjectDir::sMainDir);
  mMat->SetDiffuseTex(mTex.get());
  mMat->SetBlend(RndMat::kBlendSrcAlpha);
  mMat->SetZMode(RndMat::kZModeDisable);
  mMat->SetUseEnviron(false);
  const DataArrayPtr file = DataReadFile("ui/tour/logo_list.dta");
  if (file && file->Size() > 0) mLogos = file->Array(0);
}

LogoProvider::~LogoProvider() = default;

DataNode LogoProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LogoProvider> kMessages{
      {"get_logo_name", &LogoProvider::GetLogoName},
      {"num_data", &LogoProvider::NumData},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String LogoProvider::GetLogoName(int row) const {
  return row >= 0 && row < NumData() ? String(mLogos->Str(row + 1)) : String();
}

String LogoProvider::Text(int, int data, Symbol) const {
  return DuviData::LogoPath(GetLogoName(data));
}

RndMat* LogoProvider::Mat(int showing, int data, Symbol slot) const {
  mTex->SetBitmap(FilePath(FileRoot(), Text(showing, data, slot)));
  return mMat.get();
}
