#include "engine/char/skeleton/CharServoBone.h"

#include "engine/char/skeleton/Character.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/os/BinStream.h"

CharServoBone::CharServoBone() = default;

CharServoBone::~CharServoBone() = default;

void CharServoBone::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
}

void CharServoBone::Enter() {
  SetRegulate(nullptr);
  CharPollable::Enter();
}

void CharServoBone::Poll() {
  PoseMeshes();
  if (mRegulate) Regulate();
}

// It gains channels as clips are played, so it answers for the whole skeleton.
void CharServoBone::PollDeps(std::list<Vtn::Object*>&, std::list<Vtn::Object*>& change) {
  AppendMeshes(change);
  change.push_back(Dir());
}

void CharServoBone::SetRegulate(Waypoint* waypoint) { mRegulate = waypoint; }

void CharServoBone::Regulate() {
  auto* character = dynamic_cast<Character*>(Dir());
  if (!character) return;
  Transform xfm = character->LocalXfm();
  mRegulate->Constrain(xfm);
  if (xfm != character->LocalXfm()) character->SetLocalXfm(xfm);
}
