#pragma once

#include <cstdint>

#include "middleware/base/Registration.h"
#include "middleware/base/String.h"

namespace Dideze {

/// The name and version of one middleware product. A record can be found for as long as it lives,
/// and is usually a static of its product.
class ProductInfo {
 public:
  /// The name is cut to 127 characters.
  ProductInfo(const char* name, uint32_t productID);
  virtual ~ProductInfo() = default;

  /// The oldest record of that id, or null.
  static ProductInfo* FindInstance(uint32_t productID);
  /// The oldest record of the lowest id, or null.
  static ProductInfo* FindAnyInstance();
  static ProductInfo* FindPreferedInstance(uint32_t productID);

  virtual const char* GetProductConfigName() const = 0;
  uint32_t GetProductID() const { return mProductID; }
  const String& GetName() const { return mName; }

  /// Also stamps the record with the middleware's version and build.
  void SetVersionInfo(const String& text);
  /// The major number is in the upper half of each.
  uint32_t GetVersion() const { return mVersion; }
  uint32_t GetBuild() const { return mBuild; }
  const String& GetVersionText() const { return mVersionText; }
  const String& GetShortDescription() const { return mShortDescription; }
  const String& GetLongDescription() const { return mLongDescription; }

 private:
  uint32_t mVersion = 0;
  uint32_t mBuild = 0;
  uint32_t mProductID;
  String mName;
  String mVersionText;
  String mShortDescription;
  String mLongDescription;
  Registration<ProductInfo> mRegistration{this};
};

/// The record of the peer-to-peer product.
class VuvUProductInfo : public ProductInfo {
 public:
  static constexpr uint32_t kProductID = 1;

  VuvUProductInfo() : ProductInfo("Dideze Zed-A", kProductID) { SetVersionInfo("Version 2008.7"); }
  const char* GetProductConfigName() const override { return "VUVU"; }
};

}  // namespace Dideze
