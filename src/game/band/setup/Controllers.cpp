#include "game/band/setup/Controllers.h"

#include <algorithm>

#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr int kNone = -1;

/// The positions of a five-way switch along its travel, with dead zones between most.
constexpr int8_t kSwitchPositions[] = {0, 0,     0,     0,     0,     kNone, kNone, 1, 1, 1,
                                       1, kNone, kNone, 2,     2,     2,     2,     2, 2, 3,
                                       3, 3,     3,     kNone, kNone, 4,     4,     4, 4, 4};

bool IsSinging(const DuviUser* user) {
  if (!TheNetSession->HasPlayer(user->UserNum())) return false;
  return TheSongInPlay ? user->GetTrackType() == kTrackVocals
                       : user->ConnectedControllerType() == kControllerVocals;
}

/// Who gets the first microphone and who the second; either may be null.
std::array<const DuviUser*, 2> ChooseSingers() {
  DuviUserMgr::Users singers = TheDuviUserMgr->GetLocalDuviUsers();
  std::erase_if(singers, std::not_fn(IsSinging));
  if (singers.size() < 2) return {singers.empty() ? nullptr : singers.front(), nullptr};

  const DuviUser* first = singers.front();
  const DuviUser* second = singers.back();
  if (first->GetPadNum() > second->GetPadNum()) std::swap(first, second);
  if (TheSynth->GetNumConnectedMics() == 1 && second->GetPadNum() != kNone &&
      !TheSynth->PadHasMic(second->GetPadNum())) {
    std::swap(first, second);
  }
  return {first, second};
}

void SetMicChangeNotify(int pad, bool notify) {
  if (Mic* mic = TheSynth->GetMic(pad)) mic->SetChangeNotify(notify);
}

}  // namespace

namespace controllers {

Symbol GetController(DuviUser* user) {
  const DataArray* entry =
      SystemConfig("joypad", "controller_mapping", JoypadControllerTypePadNum(user->GetPadNum()));
  const DataArray* byHand = entry->Node(1).LiteralArray();
  return byHand ? byHand->Sym(user->GetGameplayOptions()->GetLefty() ? 0 : 1) : entry->Sym(1);
}

bool IsControllerAvailable(ControllerType type) {
  const int inUse = kUserLocal | kUserParticipating | kUserConnected | UserFilterFor(type);
  return TheDuviUserMgr->CountDuviUsers(inUse) < MaxNumControllers(type);
}

bool IsControllerConnected(ControllerType type, GameControllerState state) {
  const auto matches = [&](const DuviUser* user) {
    const auto own = user->IsParticipating() ? kParticipatingUser : kNonParticipatingUser;
    return user->ConnectedControllerType() == type && (state == kAnyUser || state == own);
  };
  return std::ranges::any_of(TheDuviUserMgr->GetDuviUsers(kUserLocal | kUserConnected), matches);
}

bool HasParticipatingGuitarController() {
  return std::ranges::count(TheDuviUserMgr->GetParticipatingDuviUsers(), kControllerGuitar,
                            &DuviUser::GetControllerType) > 0;
}

bool IsControllerTypeWithLowestPadNum(int userNum, ControllerType type) {
  for (int pad = 0; pad < JoypadGetUsersPadNum(userNum); ++pad) {
    const DuviUser* other = TheDuviUserMgr->GetDuviUser(JoypadGetUserFromPadNum(pad));
    if (other && other->ConnectedControllerType() == type) return false;
  }
  return true;
}

int GetFxSwitchPosition(int pad) {
  const JoypadData* data = JoypadGetPadData(pad);
  if (!data || data->EffectsSwitch() == 0) return kNone;
  const DataArray* fiveWay = FindSystemConfig("joypad", "five_way_controllers");
  if (!fiveWay || !fiveWay->Contains(JoypadControllerTypePadNum(pad))) return kNone;

  constexpr int kSteps = std::ssize(kSwitchPositions);
  const auto step = static_cast<int>((data->EffectsSwitch() + 1) * (kSteps / 2) + 0.5f);
  return kSwitchPositions[std::clamp(step, 0, kSteps - 1)];
}

bool IsMissingMic(int userNum, bool twoWanted) {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(userNum);
  if (!user || user->ConnectedControllerType() != kControllerVocals) return false;
  const int mics = TheSynth->GetNumConnectedMics();
  if (mics >= (twoWanted ? 2 : 1) || TheSynth->PadHasMic(user->GetPadNum())) return false;
  if (mics == 0) return true;
  for (const DuviUser* other : TheDuviUserMgr->GetLocalParticipants()) {
    if (other != user) return !TheSynth->PadHasMic(other->GetPadNum());
  }
  return false;
}

void AssignUSBMics() {
  const std::array<const DuviUser*, 2> singers = ChooseSingers();
  for (int mic = 0; mic < std::ssize(singers); ++mic) {
    TheSynth->AssignUSBMic(mic, singers[mic] ? singers[mic]->UserNum() : kNone);
  }
  for (int pad = 0; pad < TheSynth->GetNumMics(); ++pad) SetMicChangeNotify(pad, false);
  for (const DuviUser* singer : singers) {
    if (singer) SetMicChangeNotify(singer->GetPadNum(), true);
  }
}

}  // namespace controllers
