#include "game/net/session/JobMgr.h"

#include <algorithm>

#include "engine/system/ScopedValue.h"

int JobMgr::QueueJob(std::unique_ptr<Job> job) {
  const int id = job->ID();
  mJobs.push_back(std::move(job));
  if (mJobs.size() == 1) StartFrontJob();
  return id;
}

// From inside a job's callback, this is left to whoever called that.
void JobMgr::StartFrontJob() {
  if (!mInCallback && !mJobs.empty()) mJobs.front()->Start();
}

void JobMgr::Poll() {
  if (mJobs.empty() || !mJobs.front()->IsFinished()) return;
  const std::unique_ptr<Job> job = std::move(mJobs.front());
  mJobs.pop_front();
  {
    ScopedValue inCallback(mInCallback, true);
    job->OnCompletion(mOwner);
  }
  StartFrontJob();
}

bool JobMgr::HasJob(int id) const { return std::ranges::count(mJobs, id, &Job::ID) > 0; }

void JobMgr::CancelJob(int id) {
  const auto found = std::ranges::find(mJobs, id, &Job::ID);
  if (found == mJobs.end()) return;
  const bool wasRunning = found == mJobs.begin();
  const std::unique_ptr<Job> job = std::move(*found);
  mJobs.erase(found);
  {
    ScopedValue inCallback(mInCallback, true);
    job->Cancel(mOwner);
  }
  if (wasRunning) StartFrontJob();
}

void JobMgr::CancelAllJobs() {
  for (auto jobs = std::exchange(mJobs, {}); !jobs.empty(); jobs.pop_front()) {
    jobs.front()->Cancel(mOwner);
  }
}
