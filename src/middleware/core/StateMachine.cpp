#include "middleware/core/StateMachine.h"

#include <algorithm>

namespace Dideze {

StateMachine::StateMachine(State initial)
    : m_pfState(&StateMachine::TopState), m_pfSource(initial) {}

StateMachine::State StateMachine::TopState(const QEvent&) { return kHandled; }

StateMachine::State StateMachine::Trigger(State state, uint16_t signal) {
  return (this->*state.mHandler)(QSimpleEvent(signal));
}

void StateMachine::InitialTransition() {
  Trigger(m_pfSource, kEmptySignal);
  Trigger(m_pfState, kEntrySignal);
  FollowInitialStates();
}

void StateMachine::DispatchEvent(const QEvent& event) {
  // A handler may dispatch another event before it makes its own transition.
  const State outerSource = m_pfSource;
  do {
    event.mDispatchAgain = false;
    m_pfSource = m_pfState;
    while (m_pfSource != kHandled) m_pfSource = (this->*m_pfSource.mHandler)(event);
  } while (event.mDispatchAgain);
  m_pfSource = outerSource;
}

bool StateMachine::IsInState(State state) {
  return std::ranges::count(GetLineage(m_pfState), state) > 0;
}

StateMachine::State StateMachine::SetInitialState(State child) {
  m_pfState = child;
  return kHandled;
}

StateMachine::State StateMachine::StaticStateTransition(State target) {
  const std::vector<State> entered = GetLineage(target);
  const std::vector<State> aboveSource =
      GetLineage(m_pfSource == target ? Trigger(target, kEmptySignal) : m_pfSource);

  // The transition turns round at the first state that contains both its source and its target.
  auto turn = entered.end();
  for (const State state : GetLineage(m_pfState)) {
    turn = std::ranges::find(entered, state);
    if (turn != entered.end() && std::ranges::count(aboveSource, state) > 0) break;
    Trigger(state, kExitSignal);
  }
  while (turn != entered.begin()) Trigger(*--turn, kEntrySignal);

  m_pfState = target;
  FollowInitialStates();
  return kHandled;
}

std::vector<StateMachine::State> StateMachine::GetLineage(State state) {
  std::vector<State> lineage;
  for (; state != kHandled; state = Trigger(state, kEmptySignal)) lineage.push_back(state);
  return lineage;
}

void StateMachine::FollowInitialStates() {
  for (State parent = m_pfState; Trigger(parent, kInitSignal) == kHandled && m_pfState != parent;) {
    parent = m_pfState;
    Trigger(parent, kEntrySignal);
  }
}

}  // namespace Dideze
