#include "game/hud/widgets/WidgetsTest.h"

#include "engine/synth/Synth.h"
#include "engine/ui/UIPanel.h"
#include "game/hud/widgets/WidgetsInit.h"
#include "support/audio/AudioRig.h"

namespace {

constexpr char kUI[] = R"(
  (count_done ($label) {note counted $label})
  (color_presets
    (default_colors (normal 0xffffff) (focused 0x00ff00) (disabled 0x404040) (selecting 0x00ffff)
      (selected 0xff0000))
    (short (normal 0x0000ff))))";

constexpr char kObjects[] = R"(
  #define ROWS ((vertical TRUE) (back_arrow "") (next_arrow "") (highlight "bar.mesh")
                (element (name (object text "row.lbl") (dummy "x"))))
  (DuviLabel (resource_file "label.vesk") (texts (text "look.txt")))
  (DuviButton (resource_file "label.vesk") (texts (text "look.txt")) (focus_anim_duration 0.2)
    (types
      (animated (resource_file "button.vesk") (focus_anim "once.tnm") (focus_anim_loop "loop.tnm")
        (enter_anim "empty.tnm"))))
  (DuviHighlight (resource_file "highlight.vesk")
    (types (glide (anim_duration 0.2) (text_edge "edge.trans") (mirror_mats "mirror.mat"))))
  (DuviList (resource_file "rows.vesk")
    (types
      (slide ROWS (enter_anim "in.tnm") (exit_anim "out.tnm") (element_anim "in.tnm") (anim_fps 20)
        (anim_delay_frac 0.2))
      (timeless ROWS (enter_anim "in.tnm") (exit_anim "lost.tnm"))))
  (DuviSwatch (resource_file "rows.vesk")
    (types
      (row (vertical FALSE) (back_arrow "") (next_arrow "") (highlight "bar.mesh")
        (element (patch (object mesh "patch.mesh") (colors (normal 1 1 0)))))))
  (PlayerDiffIcon (resource_file "icon.vesk")
    (types
      (band (player_meshes "0.mesh" "1.mesh") (player_mat "on.mat") (no_player_mat "off.mat")
        (diff_labels "easy.lbl" "hard.lbl"))
      (gappy (player_meshes "lost.mesh" "1.mesh") (player_mat "on.mat"))))
  (PanelDir (types (answers (ask 1))))
  (RenderDir (types (answers (ask 2) (other 3)))))";

}  // namespace

WidgetsTest::WidgetsTest() : UITest({.ui = kUI, .objects = kObjects, .other = AudioRig::Config()}) {
  mScenes.Write("button.vesk", R"((RndDir "button")
    (TransAnim "once.tnm" (trans_keys ((0 0 0) 0) ((1 0 0) 6)))
    (TransAnim "loop.tnm" (trans_keys ((0 0 0) 0) ((1 0 0) 6)))
    (TransAnim "empty.tnm"))");
  mScenes.Write("highlight.vesk", R"((RndDir "highlight")
    (DuviLabel "helptext.lbl") (Trans "edge.trans") (Mat "mirror.mat"))");
  mScenes.Write("rows.vesk", R"((RndDir "rows")
    (Mat "bar.mat" (color 0 0 1) (use_environ FALSE))
    (Mesh "bar.mesh" (mat "bar.mat") (shape quad 4 1))
    (Mat "color.mat" (use_environ FALSE))
    (Mesh "patch.mesh" (mat "color.mat") (shape quad 2 2 (pos 0 -0.1 0)))
    (UILabel "row.lbl" (text_size 1))
    (TransAnim "in.tnm" (trans_keys ((10 0 0) 0) ((0 0 0) 10)))
    (TransAnim "out.tnm" (trans_keys ((0 0 0) 0) ((-10 0 0) 10))))");
  mScenes.Write("icon.vesk", R"((RndDir "icon")
    {foreach ($name $color) (("on.mat" (1 0 0)) ("off.mat" (0 0 1)))
      (Mat $name (color $color) (use_environ FALSE) (blend src_alpha))}
    {foreach_int $i 0 2
      (Mesh {sprintf "%d.mesh" $i} (parent "icon") (local (pos {* $i 3} 0 0)) (shape quad 2 2))}
    {foreach ($name $x) (("easy.lbl" 0) ("hard.lbl" 3))
      (DuviLabel $name (text_token x) (text_size 2) (parent "icon") (local (pos $x 0 -3)))})");
  mLibraries.Start(SynthInit, SynthTerminate);
  mLibraries.Start(WidgetsInit, WidgetsTerminate);
}

// The shown scene may hold sounds.
WidgetsTest::~WidgetsTest() {
  if (UIPanel* panel = TheUI->FocusPanel()) delete panel->LoadedDir();
}
