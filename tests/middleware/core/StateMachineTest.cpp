#include "middleware/core/Operation.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

/// A holds B, which holds C; D stands beside A. A starts in B.
class Machine : public StateMachine {
 public:
  Machine() : StateMachine(&Machine::Start) { InitialTransition(); }

  State A(const QEvent& event) {
    if (event.GetSignal() == kInitSignal) return SetInitialState(&Machine::B);
    return Handle('A', event, &Machine::TopState);
  }
  State B(const QEvent& event) { return Handle('B', event, &Machine::A); }
  State C(const QEvent& event) { return Handle('C', event, &Machine::B); }
  State D(const QEvent& event) { return Handle('D', event, &Machine::TopState); }

  /// Has `source` make the transition. Gives the exits (-), entries (+) and events (!) seen.
  std::string Go(char source, State target, bool again = false) {
    mSource = source;
    mTarget = target;
    mAgain = again;
    history.clear();
    DispatchEvent(QSimpleEvent(kFirstUserSignal));
    return history;
  }

  std::string history;

 private:
  State Start(const QEvent&) { return SetInitialState(&Machine::A); }

  State Handle(char name, const QEvent& event, State parent) {
    switch (event.GetSignal()) {
      case kEntrySignal:
        history += {'+', name};
        return kHandled;
      case kExitSignal:
        history += {'-', name};
        return kHandled;
      case kFirstUserSignal:
        history += {'!', name};
        if (name != mSource) break;
        if (mAgain) event.DispatchAgain();
        return StaticStateTransition(mTarget);
    }
    return parent;
  }

  char mSource = 0;
  State mTarget;
  bool mAgain = false;
};

TEST(StateMachineTest, TransitionsTurnRoundAtTheCommonAncestor) {
  Machine machine;
  EXPECT_EQ(machine.history, "+A+B");
  EXPECT_EQ(machine.Go('B', &Machine::C), "!B+C");
  EXPECT_EQ(machine.Go('C', &Machine::B), "!C-C");
  EXPECT_EQ(machine.Go('A', &Machine::A), "!B!A-B-A+A+B");
  EXPECT_EQ(machine.Go('A', &Machine::C), "!B!A-B+B+C");
  EXPECT_EQ(machine.Go('C', &Machine::A), "!C-C-B+B");
  EXPECT_EQ(machine.Go('B', &Machine::D), "!B-B-A+D");
  EXPECT_EQ(machine.Go('D', &Machine::C), "!D-D+A+B+C");
  EXPECT_TRUE(machine.IsInState(&Machine::A));
  EXPECT_FALSE(machine.IsInState(&Machine::D));
}

TEST(StateMachineTest, AnEventCanBeOfferedAgainToTheNewState) {
  EXPECT_EQ(Machine().Go('B', &Machine::D, true), "!B-B-A+D!D");
}

struct Nothing : Operation {
  Nothing() : Operation(0) {}
  uint32_t GetType() const override { return 4; }
  const char* GetClassNameString() const override { return "Nothing"; }
  void TraceImpl(_Event, uint32_t) const override {}
};

struct Listener : OperationCallback {
  Listener(int32_t priority, std::function<void()> call)
      : OperationCallback(priority), call(std::move(call)) {}
  void CallMethod(Operation*) override { call(); }
  std::function<void()> call;
};

TEST(OperationTest, CallbacksHearOfBeginningsAndEndsByPriority) {
  OperationManager manager;
  std::string history;
  const auto note = [&](char letter) { return [&, letter] { history += letter; }; };
  Listener removed(9, note('x'));
  Listener listeners[] = {{5, note('c')},
                          {-3, note('b')},
                          {5, note('d')},
                          {-10, note('a')},
                          {0, note('x')},
                          {1025, note('x')},
                          {6, [&] { EXPECT_TRUE(manager.UnregisterCallback(&removed)); }}};
  manager.RegisterCallback(&removed);
  for (Listener& listener : listeners) manager.RegisterCallback(&listener);

  Nothing outer, inner;
  manager.OperationBegins(&outer);
  manager.OperationBegins(&inner);
  manager.OperationEnds(&inner);
  EXPECT_EQ(history, "ababcd");
  EXPECT_EQ(manager.GetCurrentOperation(), &outer);
}

}  // namespace
}  // namespace Dideze
