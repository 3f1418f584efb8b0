#include "middleware/base/threads/ObjectThread.h"

#include "middleware/base/SystemError.h"
#include "middleware/base/threads/SpinTest.h"
#include "middleware/base/threads/ThreadVariable.h"

namespace Dideze {
namespace {

constexpr uint32_t kWaitStepMs = 100;

constinit thread_local ObjectThread* sCurrentThread = nullptr;

}  // namespace

bool ObjectThread::Launch() {
  if (mThread.joinable()) return Refuse(SystemError::kInvalidOperation);
  mReady = false;
  mFinished = false;
  mThread = std::thread(&ObjectThread::Run, this);
  mReady.wait(false);
  return true;
}

bool ObjectThread::Wait(uint32_t timeoutMs) {
  if (!mThread.joinable()) return true;
  if (timeoutMs != kInfiniteTimeout) {
    SpinTest spin(kWaitStepMs, timeoutMs);
    spin.LeaveOnTimeout();
    while (!mFinished && spin.SpinOnce("!m_bFinished")) {
    }
    if (!mFinished) return false;
  }
  mThread.join();
  return true;
}

void ObjectThread::Run() {
  sCurrentThread = this;
  mReady = true;
  mReady.notify_one();
  mWork();
  ThreadVariableList::ClearValue();
  mFinished = true;
}

ObjectThread* ObjectThread::GetInstance() { return sCurrentThread; }

const char* GetThreadName() { return sCurrentThread ? sCurrentThread->GetName().CStr() : nullptr; }

}  // namespace Dideze
