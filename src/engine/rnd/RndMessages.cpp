#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/system/Memory.h"
#include "engine/system/Platform.h"

namespace {

template <float DOFOverrideParams::*kField>
constexpr auto kSetDof = [](Rnd&, float value) { RndPostProc::sDOFOverride.*kField = value; };

void ToggleOverlay(Symbol name) {
  RndOverlay* overlay = RndOverlay::FindOrWarn(name);
  if (overlay) overlay->SetShowing(!overlay->Showing());
}

bool IsOverlayShowing(Symbol name) {
  const RndOverlay* overlay = RndOverlay::FindOrWarn(name);
  return overlay && overlay->Showing();
}

}  // namespace

DataNode Rnd::Handle(DataArray* msg, bool warn) {
  using Dof = DOFOverrideParams;
  static const MessageTable<Rnd> kMessages{
      {"aspect", &Rnd::mAspect},
      {"set_aspect", &Rnd::SetAspect},
      {"screen_width", &Rnd::mWidth},
      {"screen_height", &Rnd::mHeight},
      {"set_sync", &Rnd::SetSync},
      {"set_shrink_to_safe", &Rnd::SetShrinkToSafeArea},
      {"show_safe_area", &Rnd::mShowSafeArea},
      {"set_show_safe_area", [](Rnd& self, bool show) { self.mShowSafeArea = show; }},
      {"get_app_draw", &Rnd::mAppDraw},
      {"set_app_draw", [](Rnd& self, bool draw) { self.mAppDraw = draw; }},
      {"prepare", [](Rnd&, ObjectDir*) {}},  // Only a device needs it.
      {"set_in_game", &Rnd::SetInGame},
      {"toggle_in_game", [](Rnd& self) { self.SetInGame(!self.mInGame); }},
      {"set_gfx_mode", [](Rnd&, int mode) { SetGfxMode(mode); }},
      {"default_cam", &Rnd::DefaultCam},

      {"clear_color_r", [](Rnd& self) { return self.mClearColor.r; }},
      {"clear_color_g", [](Rnd& self) { return self.mClearColor.g; }},
      {"clear_color_b", [](Rnd& self) { return self.mClearColor.b; }},
      {"clear_color_packed", [](Rnd& self) { return self.mClearColor.Pack(); }},
      {"set_clear_color",
       [](Rnd& self, float r, float g, float b) {
         self.SetClearColor({r, g, b, 1});
       }},
      {"set_clear_color_packed",
       [](Rnd& self, int packed) { self.SetClearColor(Vtn::Color::FromPacked(packed)); }},

      {"proc_lock", [](Rnd& self) { self.SetProcAndLock(!self.ProcAndLock()); }},
      {"hold_picture", &Rnd::HoldPicture},
      {"last_proc_cmds", &Rnd::mLastProcCommands},
      {"reset_postproc", [](Rnd&) { RndPostProc::Reset(); }},
      {"set_dof_depth_scale", kSetDof<&Dof::depthScale>},
      {"set_dof_depth_offset", kSetDof<&Dof::depthOffset>},
      {"set_dof_min_scale", kSetDof<&Dof::minScale>},
      {"set_dof_min_offset", kSetDof<&Dof::minOffset>},
      {"set_dof_max_scale", kSetDof<&Dof::maxScale>},
      {"set_dof_max_offset", kSetDof<&Dof::maxOffset>},
      {"set_dof_width_scale", kSetDof<&Dof::widthScale>},

      {"highlight_style", [](Rnd&) { return RndDrawable::sHighlightStyle; }},
      {"set_highlight_style", [](Rnd&, int style) { RndDrawable::sHighlightStyle = style; }},
      {"get_normal_display_length", [](Rnd&) { return RndDrawable::sNormalDisplayLength; }},
      {"set_normal_display_length",
       [](Rnd&, float length) { RndDrawable::sNormalDisplayLength = length; }},

      // There is no console to show, but debug scripts ask for one.
      {"show_console", [](Rnd&) {}},
      {"toggle_timers", [](Rnd& self) { self.SetShowTimers(!self.ShowTimers()); }},
      {"toggle_heap", &Rnd::OnToggleHeap},
      {"toggle_overlay", [](Rnd&, Symbol name) { ToggleOverlay(name); }},
      {"overlay_showing", [](Rnd&, Symbol name) { return IsOverlayShowing(name); }},
      {"show_overlay", &Rnd::OnShowOverlay},
      {"reflect", &Rnd::OnReflect},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void Rnd::OnShowOverlay(Symbol name, bool show, std::optional<float> seconds) {
  RndOverlay* overlay = RndOverlay::FindOrWarn(name);
  if (!overlay) return;
  overlay->SetShowing(show);
  if (seconds) overlay->SetTimeout(*seconds);
}

void Rnd::OnReflect(DataArray* msg) {
  RndOverlay* overlay = RndOverlay::FindOrWarn(msg->ForceSym(Message::kFirstArg));
  if (!overlay || !overlay->Showing()) return;
  TextStream* previous = RedirectLog(overlay);
  for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  RedirectLog(previous);
}

void Rnd::OnToggleHeap() {
  if (!mHeapOverlay) return;
  if (!mHeapOverlay->Showing()) return mHeapOverlay->SetShowing(true);
  mShownHeap = (mShownHeap + 1) % MemNumHeaps();
  mHeapOverlay->SetShowing(mShownHeap != 0);
}
