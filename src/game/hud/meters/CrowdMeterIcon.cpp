#include "game/hud/meters/CrowdMeterIcon.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/widgets/SceneEvents.h"

DataNode CrowdMeterIcon::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CrowdMeterIcon> kMessages{
      {"reset", &CrowdMeterIcon::Reset},
      {"arrow_hide", [](CrowdMeterIcon& self) { self.ArrowShow(false); }},
      {"arrow_show", [](CrowdMeterIcon& self) { self.ArrowShow(true); }},
      {"deploy", &CrowdMeterIcon::Deploy},
      {"stop_deploy", &CrowdMeterIcon::StopDeploy},
      {"set_state", &CrowdMeterIcon::SetState},
      {"set_glowing", &CrowdMeterIcon::SetGlowing},
      {"set_icon", [](CrowdMeterIcon& self, const String& text) { self.SetIcon(text); }},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

void CrowdMeterIcon::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  RndDir::PreLoad(in);
}

void CrowdMeterIcon::SyncObjects() {
  RndDir::SyncObjects();
  mParts.Bind(mResetTrig, "reset.trig");
  mParts.Bind(mArrowHideTrig, "arrow_hide.trig");
  mParts.Bind(mArrowShowTrig, "arrow_show.trig");
  mParts.Bind(mDeployTrig, "deploy.trig");
  mParts.Bind(mStopDeployTrig, "stop_deploy.trig");
  mParts.Bind(mFailedTrig, "state_failed.trig");
  mParts.Bind(mFailingTrig, "state_failing.trig");
  mParts.Bind(mNormalTrig, "state_normal.trig");
  mParts.Bind(mGlowTrig, "glow.trig");
  mParts.Bind(mGlowStopTrig, "glow_stop.trig");
  mParts.Bind(mIconLabel, "icon.lbl");
}

void CrowdMeterIcon::Reset() { Fire(mResetTrig); }

void CrowdMeterIcon::SetIcon(std::string_view text) {
  if (mIconLabel) mIconLabel->SetLocalized(text);
}

void CrowdMeterIcon::SetState(CrowdMeterState state) {
  if (state == kCrowdMeterNormal) Fire(mNormalTrig);
  if (state == kCrowdMeterFailing) Fire(mFailingTrig);
  if (state == kCrowdMeterFailed) Fire(mFailedTrig);
}

void CrowdMeterIcon::SetGlowing(bool glowing) { Fire(glowing ? mGlowTrig : mGlowStopTrig); }

void CrowdMeterIcon::ArrowShow(bool show) {
  if (std::exchange(mArrowShown, show) != show) Fire(show ? mArrowShowTrig : mArrowHideTrig);
}

void CrowdMeterIcon::Deploy() { Fire(mDeployTrig); }

void CrowdMeterIcon::StopDeploy() { Fire(mStopDeployTrig); }
