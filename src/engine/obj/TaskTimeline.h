#pragma once

#include <memory>
#include <vector>

class Task;

/// One of the task manager's clocks, and the tasks that run by it. It owns them, but anyone may
/// delete one at any time, even during Poll.
class TaskTimeline {
 public:
  TaskTimeline() = default;
  TaskTimeline(const TaskTimeline&) = delete;
  TaskTimeline& operator=(const TaskTimeline&) = delete;
  ~TaskTimeline() { Clear(); }

  float Time() const { return mTime; }
  /// How far the clock moved in this frame.
  float Delta() const { return mDelta; }
  void SetDelta(float delta) { mDelta = delta; }
  /// The sum of all its steps, in which jumps do not count.
  double Elapsed() const { return mElapsed; }

  /// A jump takes the tasks along, so that no time passes for them.
  void SetTime(float time, bool jump);

  void Start(std::unique_ptr<Task> task, float delay);
  /// Polls the tasks that are due, earliest first. One started meanwhile waits for the next call.
  void Poll();
  /// Deletes every task; the one being polled goes when it returns.
  void Clear();

 private:
  friend class Task;

  struct Entry {
    Task* task = nullptr;
    double start = 0;  ///< Wide, so that jumps to large times and back lose nothing.
  };

  void Remove(const Task* task);
  void PollTask(const Entry& entry);

  float mTime = 0;
  float mDelta = 0;
  double mElapsed = 0;
  bool mSetSincePoll = false;
  std::vector<Entry> mTasks;  ///< By start time, and then in the order of starting.
  std::vector<Entry> mDue;    ///< Those that the running Poll has yet to visit, the next one last.
  Task* mCurrent = nullptr;   ///< The one being polled, for as long as it lives.
};
