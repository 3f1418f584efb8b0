#include "engine/obj/MessageTable.h"
#include "engine/obj/MsgSource.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/Object.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/stream/MemStream.h"
#include "support/EngineTest.h"

using testing::ElementsAre;

namespace {

class Lamp : public MsgSource {
 public:
  OBJ_CLASS_NAME("Lamp")

  struct Flash {
    explicit Flash(Vtn::Object* owner) : lamp(owner) {}
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
      static const PropertyTable<Flash> kProperties{{"lamp", &Flash::lamp}, {"ms", &Flash::ms}};
      return kProperties.Sync<>(*this, value, path, index, op);
    }

    ObjPtr<Lamp> lamp;
    int ms = 40;
  };

  DataNode Handle(DataArray* msg, bool warn) override {
    static const MessageTable<Lamp> kMessages{
        {"fade", &Lamp::Fade},
        {"level", &Lamp::level},
        {"note", [](Lamp& self, Symbol word) { self.heard.push_back(word); }},
        {"decline", [](Lamp&) { return DataNode::Unhandled(); }},
    };
    return kMessages.Dispatch<Vtn::Object, MsgSource>(*this, msg, warn);
  }

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override {
    static const PropertyTable<Lamp> kProperties{
        {"level", &Lamp::level, [](Lamp& self) { ++self.changes; }},
        {"percent", &Lamp::Percent, &Lamp::SetPercent},
        {"flashes", &Lamp::flashes},
        {"group", &Lamp::group},
    };
    return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
  }

  void Replace(Vtn::Object* from, Vtn::Object* to) override {
    if (master.Is(from)) master = to ? dynamic_cast<Lamp*>(to) : this;
  }

  void Fade(float from, float to, std::optional<float> part) {
    level = from + (to - from) * part.value_or(1);
  }
  int Percent() const { return static_cast<int>(level * 100); }
  void SetPercent(int percent) { level = percent / 100.0f; }

  float level = 0;
  int changes = 0;
  std::vector<Symbol> heard;
  ObjVector<Flash> flashes{this};
  ObjPtrList<Lamp> group{this};
  ObjOwnerPtr<Lamp> master{this, this};
};

class ObjectTest : public EngineTest {
 protected:
  ObjectTest()
      : EngineTest(R"((objects
          (Lamp (superclasses Light)
                (types (dimmer (steps (1 2 3))
                               (decline 7)
                               (double ($x) {* $x 2})
                               (vanish {delete $this}))))
          (Light (superclasses Trans Lamp))))") {
    Vtn::Object::Register<Lamp>();
    mA = ObjectDir::sMainDir->New<Lamp>("a");
    mB = ObjectDir::sMainDir->New<Lamp>("b");
    mC = ObjectDir::sMainDir->New<Lamp>("c");
  }

  Lamp* mA = nullptr;
  Lamp* mB = nullptr;
  Lamp* mC = nullptr;
};

TEST_F(ObjectTest, MessageArgumentsAreEvaluatedLeftToRightAndMayBeOptional) {
  EXPECT_EQ(Script("{a fade {set $n 2} {+ $n 4}} {a level}"), 6.0f);
  EXPECT_EQ(Script("{a fade 2 6 0.25} {a level}"), 3.0f);
}

TEST_F(ObjectTest, MessagesFallThroughToTheScriptTypeAndThenWarn) {
  mA->SetType("dimmer");
  EXPECT_EQ(Script("{a double 21}"), 42);
  EXPECT_EQ(Script("{a decline}"), 7);
  EXPECT_TRUE(Script("{a explode}").IsUnhandled());
  EXPECT_EQ(mWarnings.Take("a unhandled msg: explode"), 1);

  mA->SetType("strobe");
  EXPECT_EQ(mWarnings.Take("couldn't find type strobe"), 1);
  EXPECT_EQ(mA->TypeDef(), nullptr);
}

TEST_F(ObjectTest, PropertiesReachMembersAccessorsAndListElements) {
  Script("{a set level 0.5} {a get level}");
  EXPECT_EQ(mA->changes, 1);
  EXPECT_EQ(mA->Property("percent"), 50);
  mA->SetProperty("percent", 25);
  EXPECT_EQ(mA->level, 0.25f);

  Script(
      "{a append flashes 0} {a insert (flashes 0) 0} {a set (flashes 1 lamp) b (flashes 1 ms) 9}");
  EXPECT_EQ(Script("{a size flashes}"), 2);
  Script("{a remove (flashes 0)}");
  EXPECT_EQ(mA->flashes[0].lamp, mB);
  EXPECT_EQ(mA->flashes[0].ms, 9);
  EXPECT_EQ(Script("{a has (flashes 1 ms)}"), 0);

  Script("{a append group c} {a insert (group 0) b}");
  EXPECT_THAT(std::vector(mA->group.begin(), mA->group.end()), ElementsAre(mB, mC));
  Script("{a clear group}");
  EXPECT_TRUE(mA->group.empty());
}

TEST_F(ObjectTest, ScriptPropertiesHideTheTypesDefaultsWithoutChangingThem) {
  mA->SetType("dimmer");
  mB->SetType("dimmer");
  Script("{a set (steps 1) 20} {a append steps 4} {a set mood calm}");
  EXPECT_EQ(Script("{a get (steps 1)}"), 20);
  EXPECT_EQ(Script("{a size steps}"), 4);
  EXPECT_EQ(Script("{b get (steps 1)}"), 2);
  EXPECT_EQ(Script("{b get mood wild}"), Symbol("wild"));
  EXPECT_EQ(mB->Property("mood"), 0);
  EXPECT_EQ(mWarnings.Take("b has no property mood"), 1);

  MemStream stream;
  mA->Save(stream);
  stream.Seek(0);
  mC->Load(stream);
  EXPECT_FALSE(stream.Fail());
  EXPECT_EQ(mC->Type(), "dimmer");
  EXPECT_EQ(mC->Property("mood"), Symbol("calm"));
}

TEST_F(ObjectTest, ARecordMayNotSmuggleACommandIntoAProperty) {
  MemStream stream;
  stream << int32_t{0} << "" << Data("mood {exit}");
  stream.Seek(0);
  mA->Load(stream);
  EXPECT_TRUE(stream.Fail());
  EXPECT_FALSE(mA->FindProperty("mood"));
}

TEST_F(ObjectTest, EveryKindOfReferenceFollowsReplacementAndDeletion) {
  mA->master = mB;
  mA->group.push_back(mB);
  // Growing the vector moves the references in it.
  for (int i = 0; i < 20; ++i) mA->flashes.emplace_back().lamp = mB;
  const DataNode scriptValue = mC;

  mB->ReplaceRefs(mC);
  EXPECT_EQ(mA->master, mC);
  EXPECT_EQ(mA->group.front(), mC);
  EXPECT_EQ(mA->flashes[0].lamp, mC);

  delete mC;
  EXPECT_EQ(mA->master, mA);
  EXPECT_TRUE(mA->group.empty());
  EXPECT_EQ(mA->flashes[19].lamp, nullptr);
  EXPECT_EQ(scriptValue.GetObj(), nullptr);
  EXPECT_EQ(ObjectDir::sMainDir->FindObject("c"), nullptr);
}

TEST_F(ObjectTest, CopiedReferencesBelongToTheirNewOwner) {
  mA->flashes.emplace_back().lamp = mC;
  mB->flashes = mA->flashes;
  EXPECT_EQ(mB->flashes[0].lamp, mC);
  EXPECT_EQ(mB->flashes[0].lamp.RefOwner(), mB);
}

TEST_F(ObjectTest, AStoredListKeepsEmptyNamesAndSkipsUnknownOnes) {
  MemStream stream;
  stream << std::vector<String>{"b", "", "nobody", "c"} << String(128, 'x');
  stream.Seek(0);
  stream >> mA->group;
  EXPECT_THAT(std::vector(mA->group.begin(), mA->group.end()), ElementsAre(mB, nullptr, mC));
  EXPECT_EQ(mWarnings.Take("couldn't find nobody"), 1);
  EXPECT_FALSE(stream.Fail());
  stream >> mA->master;
  EXPECT_TRUE(stream.Fail());
}

TEST_F(ObjectTest, SinksHearTheirEventsOnceAndUnderTheirOwnNames) {
  Script("{a add_sink b ((lit note))} {a add_sink b ((lit note))} {a add_sink c note}");
  Script("{a lit one}");
  mA->Export(Message("note", Symbol("two")));
  Script("{a remove_sink b}");
  mA->Export(Message("lit", Symbol("three")));
  EXPECT_THAT(mB->heard, ElementsAre("one"));
  EXPECT_THAT(mC->heard, ElementsAre("two"));
}

TEST_F(ObjectTest, AChainedSourcePassesOnWhatItsSinksWant) {
  mB->AddSink(mC, "note");
  mB->ChainSource(mA);
  mA->Export(Message("note", Symbol("relayed")));
  EXPECT_THAT(mC->heard, ElementsAre("relayed"));
}

TEST_F(ObjectTest, ASinkOrTheSourceMayDieDuringABroadcast) {
  mB->SetType("dimmer");
  mA->AddSink(mB, "note", "vanish", MsgSource::kType);
  mA->AddSink(mC, "note");
  mA->Export(Message("note", Symbol("first")));
  EXPECT_EQ(ObjectDir::sMainDir->FindObject("b"), nullptr);

  mA->SetType("dimmer");
  mA->AddSink(mA, "note", "vanish", MsgSource::kType);
  mA->AddSink(mC, "note");
  mA->Export(Message("note", Symbol("second")));
  EXPECT_THAT(mC->heard, ElementsAre("first"));
}

TEST_F(ObjectTest, SuperclassListsAreFollowedEvenWhenTheyFormACircle) {
  EXPECT_TRUE(IsASubclass("Lamp", "Trans"));
  EXPECT_TRUE(IsASubclass("Trans", "Object"));
  EXPECT_FALSE(IsASubclass("Lamp", "Draw"));
}

}  // namespace
