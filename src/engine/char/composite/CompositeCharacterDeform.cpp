// The shape of a composite character's body.

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/CharDeform.h"

void CompositeCharacter::SetHeight(float height) {
  if (std::exchange(mHeight, height) != height) mShapeChanged = true;
}

void CompositeCharacter::SetWeight(float weight) {
  if (std::exchange(mWeight, weight) != weight) mShapeChanged = true;
}

float CompositeCharacter::DeformFrame(int point) const {
  return CharDeform::Frame(point, mWeight, mHeight);
}

void CompositeCharacter::Deform() {
  if (CharDeform::Apply(*this, mWeight, mHeight, mDeformedMeshes, mShapeChanged)) {
    mShapeChanged = false;
  }
}
