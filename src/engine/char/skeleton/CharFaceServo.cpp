#include "engine/char/skeleton/CharFaceServo.h"

#include "engine/os/BinStream.h"

void CharFaceServo::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
}

void CharFaceServo::Enter() {
  mClipWeight = 0;
  CharPollable::Enter();
}

void CharFaceServo::Poll() {
  PoseMeshes();
  mClipWeight = 0;
}

void CharFaceServo::PollDeps(std::list<Vtn::Object*>&, std::list<Vtn::Object*>& change) {
  AppendMeshes(change);
}
