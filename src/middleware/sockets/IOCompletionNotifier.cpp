#include "middleware/sockets/IOCompletionNotifier.h"

#include "middleware/sockets/Socket.h"

namespace Dideze {
namespace {

using State = IOCompletionContext::State;

bool IsSend(const IOCompletionContext& context) {
  return context.operation == IOCompletionContext::Operation::Send;
}

void Reissue(IOCompletionContext& context) {
  if (IsSend(context)) {
    context.socket->Send(context.bytes, context.peer, &context);
  } else {
    context.socket->Recv(context.bytes, &context);
  }
}

}  // namespace

IOCompletionContext* IOCompletionNotifier::CreateIOCompletionContext() {
  for (auto& slot : mContexts) {
    if (!slot) return &slot.emplace(IOCompletionContext{});
  }
  return nullptr;
}

void IOCompletionNotifier::DeleteIOCompletionContext(IOCompletionContext* context) {
  for (auto& slot : mContexts) {
    if (slot && &*slot == context) slot.reset();
  }
}

bool IOCompletionNotifier::WaitForIOCompletion(uint32_t timeoutMs) {
  for (const auto& slot : mContexts) {
    if (slot && slot->state == State::Complete) return true;
  }
  return WaitForPollIOCompletion(timeoutMs);
}

bool IOCompletionNotifier::WaitForPollIOCompletion(uint32_t timeoutMs) {
  std::array<SocketDriver::PollInfo, kNbSlots> entries;
  std::array<IOCompletionContext*, kNbSlots> pending;
  size_t count = 0;
  for (auto& slot : mContexts) {
    if (!slot || slot->state != State::Pending) continue;
    entries[count] = {.socket = slot->socket->GetDriverSocket(), .forWriting = IsSend(*slot)};
    pending[count++] = &*slot;
  }
  if (count == 0 || !Socket::GetDriver().Poll({entries.data(), count}, timeoutMs)) return false;

  for (size_t i = 0; i < count; ++i) {
    if (entries[i].ready) Reissue(*pending[i]);
  }
  return true;
}

}  // namespace Dideze
