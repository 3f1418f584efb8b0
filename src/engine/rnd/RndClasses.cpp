// The scene classes that the renderer knows by name, folder by folder.

#include "engine/rnd/Rnd.h"

// scene

// mesh and texture

// text and movie

// anim and trigger

// particles and effects

void Rnd::InitClasses() {
  // scene

  // mesh and texture

  // text and movie

  // anim and trigger

  // particles and effects
}

void Rnd::TerminateClasses() {
  // particles and effects

  // anim and trigger

  // text and movie

  // mesh and texture

  // scene
}
