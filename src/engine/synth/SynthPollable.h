#pragma once

#include <vector>

/// The mix-in of audio objects that want a call each frame from Synth::Poll while they are active.
class SynthPollable {
 public:
  SynthPollable() = default;
  SynthPollable(const SynthPollable&) = delete;
  SynthPollable& operator=(const SynthPollable&) = delete;
  virtual ~SynthPollable() { CancelPolling(); }

  /// One that starts during PollAll is first polled on the next frame.
  void StartPolling();
  void CancelPolling();
  bool IsPolling() const { return mPolling; }

  static void PollAll();

  /// Visits the polling objects of one class, newest first. A visit may start, cancel or destroy
  /// any of them.
  template <class T, class Visitor>
  static void ForEach(Visitor visit) {
    const Walk walk;
    for (size_t i = sPollables.size(); i-- > 0;) {
      if (T* pollable = dynamic_cast<T*>(sPollables[i])) visit(*pollable);
    }
  }

 protected:
  virtual void SynthPoll() = 0;

 private:
  /// While any exists, a cancelled entry is left as a null, so that no other entry moves.
  struct Walk {
    Walk();
    ~Walk();
  };

  static std::vector<SynthPollable*> sPollables;  ///< Oldest first.
  static int sWalks;

  bool mPolling = false;
};
