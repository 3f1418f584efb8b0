// The scene classes that the renderer knows by name.

#include "engine/rnd/Rnd.h"
#include "engine/rnd/anim/RndAnimFilter.h"
#include "engine/rnd/anim/RndCamAnim.h"
#include "engine/rnd/anim/RndEnvAnim.h"
#include "engine/rnd/anim/RndLightAnim.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/anim/RndMeshAnim.h"
#include "engine/rnd/anim/RndMorph.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/effects/PostProcBlendTask.h"
#include "engine/rnd/effects/RndBlur.h"
#include "engine/rnd/effects/RndDistort.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/effects/RndScreenMask.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMeshDeform.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/movie/RndMovie.h"
#include "engine/rnd/movie/RndTexMovie.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/particles/RndParticleSysAnim.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndDeferDraw.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/scene/RndSet.h"
#include "engine/rnd/scene/RndTransArray.h"
#include "engine/rnd/text/RndCursor.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndCubeTex.h"
#include "engine/rnd/texture/RndFur.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/rnd/trigger/EventTrigger.h"

void Rnd::InitClasses() {
  RndUtlInit();
  RndTransformable::Init();
  Register<RndDir, RndGroup, RndSet, RndDeferDraw, RndTransArray, RndCam, RndLight, RndEnviron>();

  Register<RndMesh, RndMeshDeform, RndMultiMesh, RndMultiMeshProxy, RndLine>();
  Register<RndTex, RndCubeTex, RndMat, RndFur, RndTexRenderer>();

  RndText::Init();
  Register<RndFont, RndCursor, RndMovie, RndTexMovie>();

  Register<RndTransAnim, RndPropAnim, RndMatAnim, RndMeshAnim, RndMorph, RndCamAnim, RndEnvAnim,
           RndLightAnim, RndAnimFilter>();
  EventTrigger::Init();

  InitParticleSystem();
  PostProcBlendTask::Init();
  Register<RndParticleSys, RndParticleSysAnim, RndFlare, RndPostProc, RndBlur, RndDistort,
           RndScreenMask>();
}

void Rnd::TerminateClasses() {
  RndPostProc::Reset();
  EventTrigger::Terminate();
  RndMultiMesh::Terminate();
}
