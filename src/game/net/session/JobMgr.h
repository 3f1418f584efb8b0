#pragma once

#include <list>
#include <memory>

namespace Vtn {
class Object;
}

/// A step that takes many frames: it is started, polled until it has finished and then told to
/// report, or else it is cancelled. A JobMgr owns it.
class Job {
 public:
  /// No job has this id.
  static constexpr int kNone = -1;

  virtual ~Job() = default;

  int ID() const { return mID; }

  virtual void Start() = 0;
  virtual bool IsFinished() = 0;
  virtual void Cancel(Vtn::Object* owner) = 0;
  virtual void OnCompletion([[maybe_unused]] Vtn::Object* owner) {}

 private:
  static inline int sNextID = 0;

  int mID = sNextID++;
};

/// Runs jobs one after another, in the order they were queued. A member of the object that they
/// report to.
class JobMgr {
 public:
  explicit JobMgr(Vtn::Object* owner) : mOwner(owner) {}
  ~JobMgr() { CancelAllJobs(); }

  /// Returns the job's id.
  int QueueJob(std::unique_ptr<Job> job);
  /// Completes one job at most.
  void Poll();

  bool HasJob(int id) const;
  /// Does nothing for an unknown id.
  void CancelJob(int id);
  void CancelAllJobs();

 private:
  void StartFrontJob();

  Vtn::Object* mOwner = nullptr;
  std::list<std::unique_ptr<Job>> mJobs;  ///< The first is running.
  bool mInCallback = false;
};
