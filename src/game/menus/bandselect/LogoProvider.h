#pragma once

#include <memory>

#include "engine/ui/list/ListProvider.h"

class RndTex;

/// The logos that a band can choose from, which "ui/tour/logo_list.dta" names. All rows share one
/// material, which shows the logo that was asked for last. Scripts know it as "logo_provider".
class LogoProvider : public ListProviderObject {
 public:
  static void Init();
  static void Terminate();

  LogoProvider();
  ~LogoProvider() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return mLogos ? mLogos->Size() - 1 : 0; }
  Symbol DataSymbol(int data) const override { return GetLogoName(data); }
  /// The path of its picture.
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

  /// Empty for a row that is not there.
  String GetLogoName(int row) const;

 private:
  static std::unique_ptr<LogoProvider> sInstance;

  DataArrayPtr mLogos;  ///< A key, and then the names.
  std::unique_ptr<RndTex> mTex;
  std::unique_ptr<RndMat> mMat;
};
