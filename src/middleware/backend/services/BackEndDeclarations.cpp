#include "middleware/backend/services/BackEndDeclarations.h"

#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

template <uint32_t kCount>
void Reserve() {
  DDLDeclarations::ReserveClassIDs(kCount);
}

constinit DDLDeclarations g_ddlProtocolFoundation{DDLDeclarations::kUserSet, &Reserve<5>};
constinit DDLDeclarations g_ddlAnyExt{DDLDeclarations::kUserSet, nullptr};
constinit DDLDeclarations g_ddlMatchMakingService{DDLDeclarations::kUserSet, &Reserve<5>};

}  // namespace

SelvaneProductInfo::SelvaneProductInfo() : ProductInfo("Dideze Selvane", kProductID) {
  SetVersionInfo("Version 2008.7");
}

SelvaneProductInfo* SelvaneProductInfo::GetInstance() {
  static SelvaneProductInfo sInstance;
  return &sInstance;
}

void ProtocolFoundationDDLDeclarations::Register() { g_ddlProtocolFoundation.RegisterIfRequired(); }

void AnyExtDDLDeclarations::Register() { g_ddlAnyExt.RegisterIfRequired(); }

void MatchMakingServiceDDLDeclarations::Register() { g_ddlMatchMakingService.RegisterIfRequired(); }

}  // namespace Dideze
