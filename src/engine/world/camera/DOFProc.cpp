#include "engine/world/camera/DOFProc.h"

namespace {

constinit std::unique_ptr<DOFProc> sProc;

}  // namespace

DOFProc* DOFProc::Params() {
  if (!sProc) sProc = New<DOFProc>();
  return sProc.get();
}

void DOFProc::Terminate() { sProc.reset(); }
