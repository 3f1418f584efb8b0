#pragma once

#include <optional>

#include "engine/obj/Message.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/widgets/DuviTextComp.h"

/// The game's label: it has a colour for each state, and can count a number up or down on the UI
/// clock. It lives in a panel's scene.
class DuviLabel : public UILabel, public DuviTextComp {
 public:
  OBJ_CLASS_NAME("DuviLabel")

  static void Init();
  /// The format with the grouped number for its first %s, and a percent sign for %%. Any other
  /// directive stays as it is.
  static String FormatCount(std::string_view format, int number);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override { UILabel::Copy(from, type); }
  void Load(BinStream& in) override { UILabel::Load(in); }
  void PreLoad(BinStream& in) override;
  void Poll() override;

  /// The text changes from the next poll on, and "count_done" follows the end.
  virtual void Count(int from, int to, float durationMs, const String& format);
  /// Shows the end value at once, and sends nothing.
  virtual void FinishCount();
  /// Leaves the text where it is.
  void ClearCount() { mCount.reset(); }
  void UpdateMat(RndMat* mat) override { Tint(mat, GetState()); }

 protected:
  void CopyMembers(const UIComponent* from, CopyType type) override;

 private:
  struct Run {
    int from = 0;
    int to = 0;
    float startMs = 0;
    float endMs = 0;
    String format;

    int At(float ms) const;
  };

  /// These two return the record's text colour, if it has one.
  std::optional<int> LoadUpToRev10(BinStream& in, int rev);
  std::optional<int> LoadFromRev11(BinStream& in, int rev);

  std::optional<Run> mCount;
};

/// Sent to TheUI when a label has counted to its end.
struct DuviLabelCountDoneMsg : Message {
  static constexpr char kType[] = "count_done";
  explicit DuviLabelCountDoneMsg(DataArray* msg) : Message(msg) {}
  explicit DuviLabelCountDoneMsg(DuviLabel* label) : Message(kType, label) {}

  DuviLabel* Label() const { return Data()->Obj<DuviLabel>(kFirstArg); }
};
