#include "engine/obj/TaskTimeline.h"

#include <algorithm>

#include "engine/obj/Task.h"

void TaskTimeline::SetTime(float time, bool jump) {
  if (jump) {
    const double distance = double{time} - mTime;
    for (Entry& entry : mTasks) entry.start += distance;
    for (Entry& entry : mDue) entry.start += distance;
  }
  mDelta = jump ? 0 : time - mTime;
  mElapsed += mDelta;
  mTime = time;
  mSetSincePoll = true;
}

void TaskTimeline::Start(std::unique_ptr<Task> task, float delay) {
  task->mTimeline = this;
  const Entry entry{task.release(), mTime + delay};
  mTasks.insert(std::ranges::upper_bound(mTasks, entry.start, {}, &Entry::start), entry);
}

void TaskTimeline::Poll() {
  // A clock that nobody set in this frame stands still.
  if (!std::exchange(mSetSincePoll, false)) mDelta = 0;

  mDue.clear();
  std::copy_if(mTasks.rbegin(), mTasks.rend(), std::back_inserter(mDue), [&](const Entry& entry) {
    return entry.start <= mTime || entry.task->IsFinished();
  });
  while (!mDue.empty()) {
    const Entry entry = mDue.back();
    mDue.pop_back();
    PollTask(entry);
  }
}

void TaskTimeline::PollTask(const Entry& entry) {
  mCurrent = entry.task;
  if (!mCurrent->IsFinished()) mCurrent->Poll(static_cast<float>(mTime - entry.start));
  const Task* survivor = std::exchange(mCurrent, nullptr);
  if (survivor && survivor->IsFinished()) delete survivor;
}

void TaskTimeline::Clear() {
  if (mCurrent) mCurrent->Finish();
  // A task's destructor may delete or start others, so the search begins afresh each time.
  const auto isIdle = [&](const Entry& entry) { return entry.task != mCurrent; };
  for (auto idle = std::ranges::find_if(mTasks, isIdle); idle != mTasks.end();
       idle = std::ranges::find_if(mTasks, isIdle)) {
    delete idle->task;
  }
}

void TaskTimeline::Remove(const Task* task) {
  const auto isTask = [&](const Entry& entry) { return entry.task == task; };
  std::erase_if(mTasks, isTask);
  std::erase_if(mDue, isTask);
  if (mCurrent == task) mCurrent = nullptr;
}
