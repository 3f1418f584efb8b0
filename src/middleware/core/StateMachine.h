#pragma once

#include <concepts>
#include <cstdint>
#include <vector>

#include "middleware/base/RootObject.h"

namespace Dideze {

/// A hierarchical state machine, used by one thread at a time. A state is a member function that
/// either handles an event or names its parent, which is asked next:
///
///     State Door::Open(const QEvent& event) {
///       switch (event.GetSignal()) {
///         case kEntrySignal: TurnLightOn(); return kHandled;
///         case kCloseSignal: return StaticStateTransition(&Door::Closed);
///       }
///       return &Door::TopState;
///     }
class StateMachine : public VirtualRootObject {
 public:
  /// Only asks for the parent; a state never handles it.
  static constexpr uint16_t kEmptySignal = 0;
  /// A state handles it by choosing a child with SetInitialState.
  static constexpr uint16_t kInitSignal = 1;
  static constexpr uint16_t kEntrySignal = 2;
  static constexpr uint16_t kExitSignal = 3;
  static constexpr uint16_t kFirstUserSignal = 4;

  class QEvent : public VirtualRootObject {
   public:
    virtual uint16_t GetSignal() const = 0;
    /// Has the event offered once more, to the state that is current after this pass.
    void DispatchAgain() const { mDispatchAgain = true; }

   private:
    friend class StateMachine;
    mutable bool mDispatchAgain = false;
  };

  class QSimpleEvent : public QEvent {
   public:
    explicit QSimpleEvent(uint16_t signal) : mSignal(signal) {}
    uint16_t GetSignal() const override { return mSignal; }

   private:
    uint16_t mSignal;
  };

  class State {
   public:
    constexpr State() = default;
    template <std::derived_from<StateMachine> T>
    State(State (T::*handler)(const QEvent&)) : mHandler(static_cast<Handler>(handler)) {}

    bool operator==(const State&) const = default;

   private:
    friend class StateMachine;
    using Handler = State (StateMachine::*)(const QEvent&);
    Handler mHandler = nullptr;
  };

  /// What a state answers when it has handled the event.
  static const State kHandled;

  /// `initial` is a pseudo-state, whose one task is to call SetInitialState.
  explicit StateMachine(State initial);

  /// Enters the first state and its initial states. Called once, after construction.
  void InitialTransition();
  void DispatchEvent(const QEvent& event);

  /// Whether it is the current state or one of its ancestors.
  bool IsInState(State state);

  /// The root of every hierarchy; it swallows all events.
  State TopState(const QEvent& event);

 protected:
  /// These answer kHandled, for the calling state to return.
  State SetInitialState(State child);
  /// Exits up to the closest ancestor that the handling state shares with `target`, enters down to
  /// `target`, then follows its initial states. A state that targets itself is exited and entered.
  State StaticStateTransition(State target);

  State Trigger(State state, uint16_t signal);

 private:
  /// The state and its ancestors, innermost first.
  std::vector<State> GetLineage(State state);
  void FollowInitialStates();

  State m_pfState;
  /// The state that is handling the current event.
  State m_pfSource;
};

inline constexpr StateMachine::State StateMachine::kHandled{};

}  // namespace Dideze
