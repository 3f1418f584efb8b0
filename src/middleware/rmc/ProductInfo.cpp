#include "middleware/rmc/ProductInfo.h"

#include <string_view>

namespace Dideze {
namespace {

constexpr size_t kMaxNameLength = 127;
constexpr int kVersionMajor = 17;
constexpr int kVersionMinor = 0;
constexpr int kBuildMajor = 1808;
constexpr int kBuildMinor = 4001;

}  // namespace

ProductInfo::ProductInfo(const char* name, uint32_t productID)
    : mProductID(productID), mName(std::string_view(name ? name : "").substr(0, kMaxNameLength)) {}

ProductInfo* ProductInfo::FindInstance(uint32_t productID) {
  ProductInfo* found = nullptr;
  Registration<ProductInfo>::ForEach([&](ProductInfo& product) {
    if (!found && product.mProductID == productID) found = &product;
  });
  return found;
}

ProductInfo* ProductInfo::FindAnyInstance() {
  ProductInfo* found = nullptr;
  Registration<ProductInfo>::ForEach([&](ProductInfo& product) {
    if (!found || product.mProductID < found->mProductID) found = &product;
  });
  return found;
}

ProductInfo* ProductInfo::FindPreferedInstance(uint32_t productID) {
  ProductInfo* preferred = FindInstance(productID);
  return preferred ? preferred : FindAnyInstance();
}

void ProductInfo::SetVersionInfo(const String& text) {
  mVersion = kVersionMajor << 16 | kVersionMinor;
  mBuild = kBuildMajor << 16 | kBuildMinor;
  mVersionText = text;
  mShortDescription.Format("%s (Build %d.%d)", text.CStr(), kBuildMajor, kBuildMinor);
  mLongDescription.Format("%s (Build %d.%d, %s, %s)", text.CStr(), kBuildMajor, kBuildMinor, "Ansi",
                          "Release");
}

}  // namespace Dideze
