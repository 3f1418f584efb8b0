#include "engine/obj/MathConfig.h"

#include "engine/math/BSPTree.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFunc.h"

namespace {

DataNode SetBSPParams(DataArray* call) {
  gBSPParams = {.posTolerance = call->Float(1),
                .dirTolerance = call->Float(2),
                .maxDepth = call->Int(3),
                .maxCandidates = call->Int(4),
                .checkScale = call->Float(5)};
  return 0;
}

}  // namespace

void MathInit() {
  DataRegisterFunc("set_bsp_params", SetBSPParams);
  gBSPParams = {};
  const DataArray* config = FindSystemConfig("math");
  if (!config) return;
  config->FindData("bsp_pos_tol", gBSPParams.posTolerance, false);
  config->FindData("bsp_dir_tol", gBSPParams.dirTolerance, false);
  config->FindData("bsp_max_depth", gBSPParams.maxDepth, false);
  config->FindData("bsp_max_candidates", gBSPParams.maxCandidates, false);
  config->FindData("bsp_check_scale", gBSPParams.checkScale, false);
}
