#include "engine/obj/ObjectDir.h"
#include "engine/rnd/RndOverlay.h"
#include "engine/synth/sequence/GroupSeq.h"
#include "engine/synth/sequence/Sfx.h"
#include "support/audio/AudioRig.h"
#include "support/rnd/RndTest.h"

namespace {

class TextRecorder : public Rnd {
 public:
  explicit TextRecorder(std::vector<String>& lines) : mLines(lines) {}

  float DrawString(std::string_view text, const Vector2& position, const Vtn::Color&) override {
    if (!text.empty()) mLines.emplace_back(text);
    return position.y;
  }

 private:
  std::vector<String>& mLines;
};

template <class T>
struct Playing : T {
  explicit Playing(const char* name) {
    this->SetName(name, ObjectDir::sMainDir);
    this->Play();
  }
};

class SynthHudTest : public RndTest {
 protected:
  SynthHudTest() : RndTest({.other = AudioRig::Config()}, NoRenderer{}) {}
};

TEST_F(SynthHudTest, ListsTheSoundEffectsThatPlayWhileItShows) {
  std::vector<String> lines;
  StartRenderer(std::make_unique<TextRecorder>(lines));
  const AudioRig audio;
  const Playing<Sfx> kick("kick");
  const Playing<RandomGroupSeq> group("group");
  const Playing<Sfx> snare("snare");

  RndOverlay::DrawAll();
  EXPECT_THAT(lines, testing::IsEmpty());
  Script("{synth toggle_hud}");
  RndOverlay::DrawAll();
  EXPECT_THAT(lines, testing::ElementsAre("snare", "kick"));
}

}  // namespace
