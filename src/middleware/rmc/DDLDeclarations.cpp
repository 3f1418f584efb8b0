#include "middleware/rmc/DDLDeclarations.h"

#include <utility>

#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

constinit DDLDeclarations g_ddlSTLExt{DDLDeclarations::kSystemSet, nullptr};

}  // namespace

void DDLDeclarations::RegisterIfRequired() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!std::exchange(mRegistered, true)) mNext = std::exchange(s_pFirstDDLDecl, this);
  mWithdrawn = false;
}

void DDLDeclarations::Withdraw() {
  ScopedCS lock(Scheduler::SystemLock());
  mWithdrawn = true;
}

void DDLDeclarations::LoadAll() {
  ScopedCS lock(Scheduler::SystemLock());
  for (DDLDeclarations* set = s_pFirstDDLDecl; set; set = set->mNext) set->Load();
}

void DDLDeclarations::UnloadAll() {
  ScopedCS lock(Scheduler::SystemLock());
  for (DDLDeclarations* set = s_pFirstDDLDecl; set; set = set->mNext) {
    if (set->mLoadCount > 0) --set->mLoadCount;
  }
}

void DDLDeclarations::Load() {
  if (mWithdrawn || ++mLoadCount > 1) return;
  if (mInit) mInit();
  if (mKind == kSystemSet) s_uiFirstUserClassID = s_uiBaseClassID.load();
}

void STLExtDDLDeclarations::Register() { g_ddlSTLExt.RegisterIfRequired(); }

}  // namespace Dideze
