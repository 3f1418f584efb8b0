#include "engine/rnd/wii/WiiSurfacePair.h"

#include "engine/rnd/wii/WiiRnd.h"

void WiiSurfacePair::Flip() {
  mShown = &TheWiiRnd->Device().PictureOn(Drawn());
  mDrawn = 1 - mDrawn;
}
