#include "support/ui/UITest.h"

#include "engine/obj/TaskMgr.h"
#include "engine/os/System.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/text/BlockFont.h"
#include "engine/system/data/DataFunc.h"
#include "engine/ui/UIPanel.h"

namespace {

constexpr char kSections[] = "#include \"" DUVI_CONFIG_DIR
                             "/joypad_names.dta\"\n"
                             "(joypad\n#include \"" DUVI_CONFIG_DIR "/joypad.dta\"\n)";

constexpr char kUI[] = R"(
    (use_joypad TRUE) (enable_auto_repeat TRUE) (overload_horizontal_nav TRUE)
    (component_select ($widget) {note select $widget})
    (component_select_done ($widget) {note done $widget})
    (component_scroll ($widget) {note scroll $widget})
    (transition_complete ($new $old) {note complete $new $old}))";

constexpr char kObjects[] = R"(
  (UIComponent (select_frames 3))
  (UILabel (resource_file "label.vesk") (texts (text "look.txt"))
    (types (default) (lost (resource_file "lost.vesk"))))
  (UIButton (resource_file "label.vesk") (texts (text "look.txt" (focused "green.font"))))
  (UISlider (resource_file "slider.vesk")
    (meshes ("knob.mesh" (normal "blue.mat") (focused "red.mat"))))
  (UIProxy (types (knob (file "slider.vesk")) (lost (file "lost.vesk"))))
  (UIList (resource_file "list.vesk")
    (types
      (plain (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "bar.mesh")
        (element
          (name (object text "row.lbl") (dummy "x")
            (colors (normal (normal 1 1 1) (focused 1 1 1))
                    (highlight (normal 1 1 0) (focused 1 1 0))))))
      (nested (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "")
        (resource_file "nested.vesk") (element (choice (object list "row.lst"))))
      (mixed (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "")
        (element (bar (object mesh "bar.mesh")) (knob (object UISlider "row.sld"))))
      (lost (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "")
        (resource_file "lost.vesk") (element (name (object text "row.lbl"))))
      (slotless (vertical TRUE) (back_arrow "") (next_arrow "") (highlight "")
        (element (name (object text "lost.lbl")))))))";

constexpr char kFlatMats[] = R"(
  {foreach ($name $color) (("red.mat" (1 0 0)) ("green.mat" (0 1 0)) ("blue.mat" (0 0 1)))
    (Mat $name (color $color) (use_environ FALSE) (z_mode disable))})";

}  // namespace

UITest::UITest(const Config& config)
    : PictureTest(
          {.objects = String(config.objects) + kObjects,
           .other = MakeString("%s\n(ui %s %s)\n%s", kSections, config.ui, kUI, config.other)}) {
  mScenes.Write("label.vesk", R"((RndDir "label"))" + kBlockFont + kFlatMats + R"(
    (Font "green.font" (mat "green.mat") (texture_owner "block.font"))
    (Mat "white.mat" (use_environ FALSE) (z_mode disable))
    (Font "white.font" (mat "white.mat") (texture_owner "block.font"))
    (Text "look.txt" (font "white.font")))");
  mScenes.Write("slider.vesk", String(R"((RndDir "slider"))") + kFlatMats + R"(
    (Mesh "knob.mesh" (mat "red.mat") (parent "slider") (shape quad 2 2))
    (TransAnim "knob.tnm" (trans "knob.mesh") (trans_keys ((0 0 0) 0) ((9 0 0) 1))))");
  mScenes.Write("list.vesk", String(R"((RndDir "list"))") + kFlatMats + R"(
    (Mesh "bar.mesh" (mat "blue.mat") (shape quad 10 2))
    (UILabel "row.lbl" (text_size 1.5))
    (UISlider "row.sld" (local (pos 7 0 0))))");
  mScenes.Write("nested.vesk", R"((RndDir "nested") (UIList "row.lst" (type plain)))");

  DataRegisterFunc("note", &Note);
  UIManager::Create();
  TheUI->Cam()->Copy(TheRnd->DefaultCam(), Vtn::Object::kCopyDeep);
  UIManager::Init();
  Frames();
}

UITest::~UITest() {
  LoadScene("");  // Its widgets go before their looks do.
  UIManager::Terminate();
  UIManager::Destroy();
  Notes();
}

DataNode UITest::Note(DataArray* call) {
  String line;
  for (const DataNode& node : call->Nodes(1)) {
    const DataNode value = node.Evaluate();
    if (!line.empty()) line += ' ';
    if (value.Type() != kDataObject) {
      line += value.Str();
    } else {
      line += value.GetObj() ? value.GetObj()->Name() : "none";
    }
  }
  sNotes.push_back(line);
  return DataNode::Unhandled();
}

void UITest::Frames(int count) {
  for (int i = 0; i < count; ++i) {
    StepMs(kFrameMs);
    SystemPoll();
    TheUI->Poll();
    TheTaskMgr->Poll();
  }
}

void UITest::Settle() {
  for (int i = 0; i < 500 && TheUI->InTransition(); ++i) Frames();
  ASSERT_FALSE(TheUI->InTransition());
}

void UITest::Tap(JoypadButton button) {
  mPad.Tap(button);
  Frames();
}

void UITest::ShowScene(std::string_view source) {
  mScenes.Write("menu.vesk", source);
  Script(R"({new UIPanel menu_panel (file "menu.vesk")}
            {new UIScreen menu_screen (panels menu_panel)}
            {ui goto_screen menu_screen})");
  Settle();
  Notes();
}

PanelDir& UITest::Shown() { return *TheUI->FocusPanel()->LoadedDir(); }

DataNode UITest::InPanel(std::string_view script) {
  return Data(script)->ExecuteScript(0, TheUI->FocusPanel());
}
