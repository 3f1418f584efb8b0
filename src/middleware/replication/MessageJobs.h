#pragma once

#include <memory>

#include "middleware/base/diagnostics/WaterMark.h"
#include "middleware/core/Job.h"
#include "middleware/objects/operations/CallMethodOperation.h"

namespace Dideze {

class ObjDupProtocol;

/// Handles one received message. The scheduler owns it.
class JobProcessMessage : public Job {
 public:
  JobProcessMessage(ObjDupProtocol& protocol, std::unique_ptr<Message> message);
  ~JobProcessMessage() override { GetMessagesInProgress().Dec(); }

  static WaterMark& GetMessagesInProgress();
  Message& GetMessage() const { return *m_pMessage; }
  std::unique_ptr<Message> TakeMessage() { return std::move(m_pMessage); }

 private:
  void Execute() override;

  ObjDupProtocol& mProtocol;
  std::unique_ptr<Message> m_pMessage;
};

/// Repeats a method call that was postponed, until it has an answer. The scheduler owns it.
class JobExecuteDelayedRMC : public Job {
 public:
  JobExecuteDelayedRMC(std::unique_ptr<CallMethodOperation> call, std::unique_ptr<Message> message)
      : Job("JobExecuteDelayedRMC"), mMessage(std::move(message)), mCall(std::move(call)) {}

 private:
  void Execute() override;

  std::unique_ptr<Message> mMessage;
  std::unique_ptr<CallMethodOperation> mCall;
};

/// An operation on an object that waits for a station to be connected. The scheduler owns it.
class JobExecuteDelayedOperation : public Job {
 public:
  explicit JobExecuteDelayedOperation(std::unique_ptr<DOOperation> operation)
      : Job("JobExecuteDelayedOperation"), m_pOperation(std::move(operation)) {}

 private:
  void Execute() override;

  std::unique_ptr<DOOperation> m_pOperation;
};

}  // namespace Dideze
