#include "game/menus/shell/CameraChoice.h"

#include <algorithm>
#include <array>

#include "engine/math/Rand.h"
#include "engine/system/data/DataFunc.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/users/DuviUser.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"

namespace {

// The bits of a shot's property "flags".
constexpr int kShotFar = 0x10;
constexpr int kShotCloseUp = 0x20;
constexpr int kShotBehind = 0x40;
constexpr int kShotAnyKind = 0x7C;
constexpr int kShotAnySide = 0x7000;
constexpr int kFlagsWithoutShot = 0x4008;

enum Place : int { kBass, kDrum, kGuitar, kVocals };
using InView = std::array<bool, 4>;

/// The kinds of shot that may come next, and the sides that it may be taken from.
struct ShotFilter {
  int kinds = kShotAnyKind;
  int sides = kShotAnySide;
};

bool sSoloMode = false;

int CurrentShotFlags() {
  const CamShot* shot = TheWorld ? TheWorld->GetCameraManager().CurrentShot() : nullptr;
  return shot ? shot->Flags() : kFlagsWithoutShot;
}

/// Keeps the next shot from being too like the present one.
ShotFilter FilterShot(bool noCloseUp, bool noBehind) {
  const int current = CurrentShotFlags();
  ShotFilter filter;
  filter.kinds &= ~(current & (kShotFar | kShotBehind));
  if (noCloseUp) filter.kinds &= ~kShotCloseUp;
  if (noBehind) filter.kinds &= ~kShotBehind;
  if (!(current & kShotBehind)) filter.sides &= ~current;
  return filter;
}

/// Brings `own` into view in place of `first`, or else of one of the other two.
void ForceFocus(bool& own, bool& first, bool& x, bool& y) {
  if (std::exchange(own, true)) return;
  if (!std::exchange(first, false)) (RandomInt(0, 2) == 0 ? x : y) = false;
}

void FocusOnSoloist(InView& view) {
  const Player* soloist = TheGame ? TheGame->GetActivePlayer(0) : nullptr;
  if (!soloist) return;
  auto& [bass, drum, guitar, vocals] = view;
  const TrackType part = soloist->GetUser()->GetTrackType();
  if (part == kTrackBass) ForceFocus(bass, guitar, vocals, drum);
  if (part == kTrackDrum) ForceFocus(drum, bass, vocals, guitar);
  if (part == kTrackGuitar) ForceFocus(guitar, bass, vocals, drum);
  if (part == kTrackVocals) ForceFocus(vocals, bass, guitar, drum);
}

Symbol Category(const InView& view) {
  return MakeString("NORMAL%d%d%d%d", view[kBass], view[kDrum], view[kGuitar], view[kVocals]);
}

Symbol RandomCategory() {
  static constexpr std::array kCategories{"NORMAL0001", "NORMAL0010", "NORMAL0100", "NORMAL1000",
                                          "NORMAL1111", "NORMAL1100", "NORMAL0110", "NORMAL0011"};
  return RandomElement(kCategories);
}

DataNode Answer(DataArray* call, Symbol category, const ShotFilter& filter) {
  call->Var(9) = category;
  call->Var(10) = filter.kinds;
  return filter.sides;
}

/// {get_coop_camera_flags bass drum guitar vocals no_close_up no_behind close_up far $shot $flags}
DataNode OnGetCoopCameraFlags(DataArray* call) {
  InView view{call->Bool(1), call->Bool(2), call->Bool(3), call->Bool(4)};
  if (std::ranges::count(view, true) == 3) view[kDrum] = false;
  const auto count = std::ranges::count(view, true);
  const bool noCloseUp = call->Bool(5);
  ShotFilter filter = FilterShot(noCloseUp, call->Bool(6));
  const bool closeUp = call->Bool(7);
  if (call->Bool(8)) return Answer(call, "NORMAL1111", {kShotFar, filter.sides});

  if (closeUp && count != 1) filter.kinds &= ~kShotCloseUp;
  if (count == 2 && sSoloMode) FocusOnSoloist(view);
  if (count > 0) filter.kinds &= ~kShotFar;
  if (closeUp && (filter.kinds & kShotCloseUp)) filter.kinds = kShotCloseUp;
  return Answer(call, count > 0 ? Category(view) : RandomCategory(), filter);
}

/// {get_h2h_camera_flags p1 p2 p3 p4 p5 no_close_up no_behind mode $shot $flags}
DataNode OnGetH2HCameraFlags(DataArray* call) {
  const auto [p1, p2, p3, p4, p5] =
      std::array{call->Bool(1), call->Bool(2), call->Bool(3), call->Bool(4), call->Bool(5)};
  const bool noCloseUp = call->Bool(6);
  ShotFilter filter = FilterShot(noCloseUp, call->Bool(7));
  const Symbol mode = call->Sym(8);

  // The two rivals stand in the first place and in one that depends on their instrument.
  const Place second = mode == "h2h_drum" ? kDrum : mode == "h2h_vocals" ? kVocals : kGuitar;
  InView view{false, p1, p2, p3};
  view[second] = false;
  if (view != InView{}) {
    filter.kinds |= kShotCloseUp;
  } else {
    view[kBass] = p5 || !p4;
    view[second] = p4 || !p5;
  }
  return Answer(call, Category(view), filter);
}

DataNode OnSetCameraSoloMode(DataArray* call) {
  sSoloMode = call->Bool(1);
  return 0;
}

}  // namespace

void CameraChoiceInit() {
  sSoloMode = false;
  DataRegisterFuncs({{"get_coop_camera_flags", OnGetCoopCameraFlags},
                     {"get_h2h_camera_flags", OnGetH2HCameraFlags},
                     {"set_camera_solo_mode", OnSetCameraSoloMode}});
}
