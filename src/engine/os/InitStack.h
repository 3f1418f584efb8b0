#pragma once

#include <functional>
#include <vector>

/// Starts systems one after another and ends them in the reverse order, at the latest when it is
/// itself destroyed.
class InitStack {
 public:
  constexpr InitStack() = default;
  InitStack(const InitStack&) = delete;
  InitStack& operator=(const InitStack&) = delete;
  ~InitStack() { TerminateAll(); }

  /// Calls `init` now and `terminate` later.
  template <class Init>
  void Start(Init init, std::function<void()> terminate) {
    init();
    mTerminators.push_back(std::move(terminate));
  }

  void TerminateAll() {
    for (; !mTerminators.empty(); mTerminators.pop_back()) mTerminators.back()();
  }

 private:
  std::vector<std::function<void()>> mTerminators;
};
