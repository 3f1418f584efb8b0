#pragma once

#include "middleware/base/String.h"

namespace Dideze {

class ProtocolCallContext;

/// An operation on an account, packaged for a job to run later. That job owns it.
class AccountManagementCommand {
 public:
  explicit AccountManagementCommand(String password) : mPassword(std::move(password)) {}
  virtual ~AccountManagementCommand() = default;

  /// Starts a call on the context. False when it cannot.
  bool Invoke(ProtocolCallContext* context) { return InvokeImpl(context); }

  const String& GetPassword() const { return mPassword; }
  /// The text of the password's key; empty unless a JobManageAccount runs the command.
  const String& GetKeyText() const { return mKeyText; }
  void SetKeyText(String text) { mKeyText = std::move(text); }

 private:
  virtual bool InvokeImpl(ProtocolCallContext* context) = 0;

  String mPassword;
  String mKeyText;
};

}  // namespace Dideze
