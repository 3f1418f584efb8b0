#pragma once

#include "middleware/rmc/ProductInfo.h"

namespace Dideze {

/// The record of the back-end product. It can be found from the first GetInstance on.
class SelvaneProductInfo : public ProductInfo {
 public:
  /// Above that of the peer-to-peer product, whose record describes a session.
  static constexpr uint32_t kProductID = 2;

  static SelvaneProductInfo* GetInstance();
  const char* GetProductConfigName() const override { return "SELVANE"; }

 private:
  SelvaneProductInfo();
};

// The back end's declaration sets. They have no replicated classes, but the ids that they reserve
// move those of the sets that load after them.
struct ProtocolFoundationDDLDeclarations {
  static void Register();
};

struct AnyExtDDLDeclarations {
  static void Register();
};

struct MatchMakingServiceDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
