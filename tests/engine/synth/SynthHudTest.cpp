#include "engine/obj/ObjectDir.h"
#include "engine/rnd/RndOverlay.h"
#include "engine/synth/SynthPollable.h"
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

struct Sound : Vtn::Object, SynthPollable {
  Sound(Symbol soundClass, const char* name) : className(soundClass) {
    SetName(name, ObjectDir::sMainDir);
    StartPolling();
  }
  Symbol ClassName() const override { return className; }
  void SynthPoll() override {}

  Symbol className;
};

class SynthHudTest : public RndTest {
 protected:
  SynthHudTest() : RndTest({.other = AudioRig::Config()}, NoRenderer{}) {}
};

TEST_F(SynthHudTest, ListsTheSoundEffectsThatPlayWhileItShows) {
  std::vector<String> lines;
  StartRenderer(std::make_unique<TextRecorder>(lines));
  const AudioRig audio;
  const Sound kick("Sfx", "kick"), group("RandomGroupSeq", "group"), snare("Sfx", "snare");

  RndOverlay::DrawAll();
  EXPECT_THAT(lines, testing::IsEmpty());
  Script("{synth toggle_hud}");
  RndOverlay::DrawAll();
  EXPECT_THAT(lines, testing::ElementsAre("snare", "kick"));
}

}  // namespace
