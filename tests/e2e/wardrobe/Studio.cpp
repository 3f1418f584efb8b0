#include "Studio.h"

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "support/scene/SceneFixture.h"

Studio::Studio() {
  Launch({"--width", "640", "--height", "360"});
  mSet = SceneFixture().Load<RndDir>(R"(
      (RndDir "studio")
      (Cam "cam" (near_plane 10) (far_plane 2000) (local (pos 0 200 57) (rot -6 0 180)))
      (Light "key" (color 0.62 0.58 0.52) (local (rot -30 0 150)))
      (Light "rim" (color 0.2 0.25 0.4) (local (rot -15 0 -70)))
      (Environ "env" (lights "key" "rim") (ambient_color 0.42 0.4 0.44)))");
}

void Studio::Add(Character& character) {
  mRow.push_back(&character);
  float x = kSpacing * static_cast<float>(mRow.size() - 1) / 2;
  for (Character* standing : mRow) standing->SetLocalPos({std::exchange(x, x - kSpacing), 0, 0});
  character.Enter();
}

CompositeCharacter& Studio::AddPrefab(Symbol prefab, Symbol part) {
  const int slot = mRow.size();
  const ControllerType controller = part == "drum"     ? kControllerDrum
                                    : part == "vocals" ? kControllerVocals
                                                       : kControllerGuitar;
  TheCharCache->Request(slot, controller, PrefabChar::Find(prefab), true);
  if (!RunUntil([slot] { return TheCharCache->Loaded(slot); })) Fatal("%s does not load", prefab);

  CompositeCharacter& member = *TheCharCache->Loaded(slot);
  member.GetOutfitLoader()->Handle(Message("select_instrument", 0, part), true);
  member.GetOutfitLoader()->StartLoad(false);
  member.SetProperty("clip_mode", CompositeCharacter::kClipsSong);
  member.LoadClips(false);
  Add(member);
  member.SetGuitarFlags(Script(part == "bass" ? "kCharBass" : "kCharGuitar").Int());
  return member;
}

void Studio::Play(float beats) {
  constexpr float kBeatsPerFrame = 1 / (kSecondsPerBeat * App::kFramesPerSecond);
  for (const float end = mBeat + beats; mBeat < end - kBeatsPerFrame / 2;) {
    mBeat += kBeatsPerFrame;
    TheTaskMgr->SetSecondsAndBeat(mBeat * kSecondsPerBeat, mBeat, false);
    for (Character* character : mRow) character->Poll();
    TheTaskMgr->Poll();
  }
}

Picture Studio::Shoot(std::string_view name) {
  TheRnd->SetClearColor({0.2f, 0.2f, 0.3f, 1});
  TheRnd->BeginDrawing();
  TheRnd->EndWorld();
  mSet->Find<RndCam>("cam")->Select();
  {
    const RndEnvironScope lighting(mSet->Find<RndEnviron>("env"), nullptr);
    for (Character* character : mRow) character->Draw();
  }
  TheRnd->EndDrawing();
  return Screenshot(name);
}
