#include "middleware/backend/data/AnyObjectHolder.h"

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

void HolderBody::Add(Message& message, const std::function<void(Message&)>& addFields) {
  Message body;
  addFields(body);
  if (body.HasError()) return message.SetError();
  message << body.GetLength() << uint32_t{0};
  message.AddDataFromMessage(body);
}

void HolderBody::Extract(Message& message, const std::function<void(Message&)>& extractFields) {
  thread_local int sDepth = 0;
  const std::span<const uint8_t> bytes = message.ExtractView(message.Get<uint32_t>());
  if (bytes.size() < Message::kHeaderSize || sDepth == kMaxDepth) return message.SetError();

  Message body(MakeRef<Buffer>(bytes));
  ++sDepth;
  extractFields(body);
  --sDepth;
  if (body.HasError()) message.SetError();
}

void AnyObjectAdapterBase::LogInvalidClone(const String& type) const {
  _QLOG(EventLog::Fatal, "Prototype for %s %s wasn't registered.  It produces invalid clones",
        mFamily, type.CStr());
}

void AnyObjectAdapterBase::LogMissingPrototype(const String& type) const {
  _QLOG(EventLog::Fatal, "Prototype for %s of type %s wasn't found", mFamily, type.CStr());
}

}  // namespace Dideze
