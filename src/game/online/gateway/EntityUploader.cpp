#include "game/online/gateway/EntityUploader.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

EntityUploader* TheEntityUploader = nullptr;

namespace {

constexpr int kAccepted = 0;
constexpr int kFailed = OrbhallOpCompleteMsg::kNotLoggedIn;
constexpr int kBasicChecks = OrbhallGateway::kBasicChecks;
constexpr int kAllChecks = OrbhallGateway::kAllChecks;
/// Leaves the gateway's other callers some of its requests.
constexpr int kMostUnderWay = 10;

OrbhallOpCompleteMsg Verdict(int code) { return {code != kFailed, code, DataArray::Of({})}; }

}  // namespace

void EntityUploader::Init() {
  TheEntityUploader = new EntityUploader;
  TheEntityUploader->SetName("entity_uploader", ObjectDir::sMainDir);
}

void EntityUploader::Terminate() { delete std::exchange(TheEntityUploader, nullptr); }

DataNode EntityUploader::Handle(DataArray* msg, bool warn) {
  using Self = EntityUploader;
  using Vtn::Object;
  static const MessageTable<Self> kMessages{
      {"verify_char_name", [](Self& self, const String& name, Object* requester,
                              Object* savable) { self.VerifyCharName(name, savable, requester); }},
      {"verify_duvi_name", [](Self& self, const String& name, Object* requester,
                              Object* savable) { self.VerifyDuviName(name, savable, requester); }},
      {"verify_duvi_motto",
       [](Self& self, const String& motto, Object* requester, Object* savable) {
         self.VerifyDuviMotto(motto, savable, requester);
       }},
      {"update_char",
       [](Self& self, TourCharLocal* own, Object* requester) { self.UpdateChar(own, requester); }},
      {"update_duvi",
       [](Self& self, TourDuviLocal* own, Object* requester) { self.UpdateDuvi(own, requester); }},
      {"update_from_profile",
       [](Self& self, Profile* own, Object* requester) { self.UpdateFromProfile(own, requester); }},
      {OrbhallOpCompleteMsg::kType, &Self::OnAnswer},
  };
  return kMessages.Dispatch<Object>(*this, msg, warn);
}

void EntityUploader::Poll() {
  SendMore();
  if (IsBusy() && SystemMs() - mSentMs >= kTimeoutMs) Finish(Verdict(kFailed));
}

// Starting a job

template <class Plan>
bool EntityUploader::Run(Vtn::Object* requester, int flags, bool wholeProfile, Plan plan) {
  if (IsBusy()) {
    if (requester) requester->Handle(Verdict(kFailed), true);
    return false;
  }
  mRequester = requester;
  mFlags = flags;
  mWholeProfile = wholeProfile;
  plan();
  if (IsBusy()) {
    SendMore();
  } else {
    Finish(Verdict(kAccepted));
  }
  return true;
}

/// A refusal answers at once, and may end the job.
void EntityUploader::SendMore() {
  const auto isUnderWay = [](const Operation& each) { return each.sent && !each.code; };
  while (std::ranges::count_if(mOperations, isUnderWay) < kMostUnderWay) {
    const auto next = std::ranges::find(mOperations, false, &Operation::sent);
    if (next == mOperations.end()) return;
    next->sent = true;
    mSentMs = SystemMs();
    Send(Operation(*next));
  }
}

bool EntityUploader::VerifyCharName(std::string_view name, Vtn::Object* savable,
                                    Vtn::Object* requester) {
  return Run(requester, kBasicChecks, false, [&] { Add(Kind::kCharName, name, savable); });
}

bool EntityUploader::VerifyDuviName(std::string_view name, Vtn::Object* savable,
                                    Vtn::Object* requester) {
  return Run(requester, kAllChecks, false, [&] { Add(Kind::kDuviName, name, savable); });
}

bool EntityUploader::VerifyDuviMotto(std::string_view motto, Vtn::Object* savable,
                                     Vtn::Object* requester) {
  return Run(requester, kBasicChecks, false, [&] { Add(Kind::kDuviMotto, motto, savable); });
}

bool EntityUploader::UpdateChar(TourCharLocal* character, Vtn::Object* requester) {
  return Run(requester, kBasicChecks, false, [&] { AddIfDue(character); });
}

bool EntityUploader::UpdateDuvi(TourDuviLocal* band, Vtn::Object* requester) {
  return Run(requester, kAllChecks, false, [&] { AddIfDue(band); });
}

bool EntityUploader::UpdateFromProfile(Profile* profile, Vtn::Object* requester) {
  return Run(requester, kAllChecks, true, [&] {
    if (!profile) return;
    for (const auto& character : profile->GetAllChars()) AddIfDue(character.get());
    for (int i = 0; i < profile->NumBands(); ++i) AddIfDue(profile->GetDuvi(i));
  });
}

void EntityUploader::Add(Kind kind, std::string_view text, Vtn::Object* subject) {
  mOperations.push_back({++mLastID, kind, String(text), {this, subject}});
}

void EntityUploader::AddIfDue(TourCharLocal* character) {
  if (!character || (!character->IsUploadNeeded() && !character->IsUploadSecNeeded())) return;
  Add(character->IsUploadNeeded() ? Kind::kChar : Kind::kCharSecData, character->CharName(),
      character);
  character->UploadAttempted();
}

void EntityUploader::AddIfDue(TourDuviLocal* band) {
  if (!band || !band->IsUploadNeeded()) return;
  Add(Kind::kDuvi, band->DuviName(), band);
  band->UploadAttempted();
}

void EntityUploader::Send(const Operation& operation) {
  const auto& [id, kind, text, subject, sent, code] = operation;
  switch (kind) {
    case Kind::kCharName:
      return Orbhall->VerifyCharName(text, this, id, mFlags);
    case Kind::kDuviName:
      return Orbhall->VerifyDuviName(text, this, id, mFlags);
    case Kind::kDuviMotto:
      return Orbhall->VerifyDuviMotto(text, this, id, mFlags);
    case Kind::kChar:
      return Orbhall->UpdateChar(dynamic_cast<TourCharLocal*>(subject.Get()), this, id, mFlags);
    case Kind::kCharSecData:
      return Orbhall->UpdateCharSecData(dynamic_cast<TourCharLocal*>(subject.Get()), this, id);
    case Kind::kDuvi:
      return Orbhall->UpdateDuvi(dynamic_cast<TourDuvi*>(subject.Get()), this, id, mFlags);
  }
}

// Ending it

// An answer to a job that has timed out matches no operation.
void EntityUploader::OnAnswer(const OrbhallOpCompleteMsg& answer) {
  const auto operation = std::ranges::find(mOperations, answer.CallerValue().Int(), &Operation::id);
  if (operation == mOperations.end()) return;
  const bool callFailed =
      !answer.Success() && answer.GetCode() == OrbhallOpCompleteMsg::kCallFailed;
  operation->code = callFailed ? kFailed : answer.GetCode();
  UpdateFlags(*operation);
  const auto answered = [](const Operation& each) { return each.code.has_value(); };
  if (std::ranges::all_of(mOperations, answered)) Finish(Outcome());
}

void EntityUploader::UpdateFlags(const Operation& operation) {
  auto* savable = dynamic_cast<TourSavable*>(operation.subject.Get());
  if (!savable) return;
  const Kind kind = operation.kind;
  if (operation.code != kFailed && operation.code != OrbhallOpCompleteMsg::kNoFreeContext) {
    if (kind == Kind::kChar || kind == Kind::kDuvi) savable->UploadComplete();
    if (kind == Kind::kChar || kind == Kind::kCharSecData) savable->UploadSecComplete();
  }
  if (kind == Kind::kCharSecData) return;
  savable->SetUnchecked(operation.code != kAccepted, kind == Kind::kDuviMotto
                                                         ? TourSavable::kDirtyMotto
                                                         : TourSavable::kDirtyName);
  if (auto* band = dynamic_cast<TourDuvi*>(operation.subject.Get())) band->MarkForSync();
  // Its bands list it by name, too, and so do the machines that see it played.
  auto* character = dynamic_cast<TourCharLocal*>(operation.subject.Get());
  if (character && kind == Kind::kChar) {
    TheProfileMgr->ResyncCharName(character, character->IsNameUnchecked());
    for (DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) {
      if (user->GetChar() == character) user->Handle(Message("set_char_name_dirty"), true);
    }
  }
}

OrbhallOpCompleteMsg EntityUploader::Outcome() const {
  if (!mWholeProfile) return Verdict(*mOperations.front().code);
  const auto failed = [](const Operation& each) { return each.code == kFailed; };
  if (std::ranges::all_of(mOperations, failed)) return Verdict(kFailed);
  const DataArrayPtr errors = DataArray::Of({});
  for (const Operation& each : mOperations) {
    if (each.code != kAccepted) errors->Append(DataArray::Of({*each.code, each.text}));
  }
  return {true, kAccepted, errors};
}

void EntityUploader::Finish(const OrbhallOpCompleteMsg& outcome) {
  mOperations.clear();
  if (mRequester) mRequester->Handle(outcome, true);
}
