#include "engine/obj/MsgSource.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"

MsgSource::MsgSource() = default;
MsgSource::~MsgSource() = default;

void MsgSource::AddSink(Vtn::Object* sink, Symbol event, Symbol handler, SinkMode mode) {
  if (!sink) return;
  for (Sink& known : mSinks) {
    if (known.object.Is(sink) && known.event == event) known.object = nullptr;
  }
  DropEndedSinks();
  mSinks.push_back({ObjPtr<Vtn::Object>(this, sink), event, handler, mode});
}

void MsgSource::RemoveSink(Vtn::Object* sink, Symbol event) {
  for (Sink& known : mSinks) {
    if (known.object.Is(sink) && (event.Null() || known.event == event)) known.object = nullptr;
  }
  DropEndedSinks();
}

void MsgSource::DropEndedSinks() {
  if (mExportDepth == 0) std::erase_if(mSinks, [](const Sink& sink) { return !sink.object; });
}

bool MsgSource::HasSinkFor(Symbol event) const {
  return std::any_of(mSinks.begin(), mSinks.end(),
                     [event](const Sink& sink) { return sink.object && sink.event == event; });
}

void MsgSource::ChainSource(MsgSource* other) {
  if (!other || other == this) return;
  if (HasSinkFor({})) {
    other->RemoveSink(this);
    return other->AddSink(this, {}, {}, kExport);
  }
  for (const Sink& sink : mSinks) {
    if (sink.object) other->AddSink(this, sink.event, {}, kExport);
  }
}

void MsgSource::MergeSinks(const MsgSource* other) {
  if (other == this) return;
  for (const Sink& sink : other->mSinks) AddSink(sink.object, sink.event, sink.handler, sink.mode);
}

void MsgSource::Export(DataArray* msg, bool toOwner) {
  const DataArrayPtr keepMessage = msg;
  const ObjPtr<MsgSource> alive(nullptr, this);
  const Symbol event = msg->Sym(Message::kNameIndex);
  if (toOwner) HandleType(msg);
  if (!alive) return;

  ++mExportDepth;
  // Those who subscribe meanwhile wait for the next message.
  const size_t count = mSinks.size();
  for (size_t i = 0; i < count; ++i) {
    const Sink& sink = mSinks[i];
    if (!sink.object || (!sink.event.Null() && sink.event != event)) continue;
    Deliver(sink, msg);
    if (!alive) return;
  }
  --mExportDepth;
}

void MsgSource::Deliver(Sink sink, DataArray* msg) {
  DataArrayPtr delivered = msg;
  if (!sink.handler.Null()) {
    delivered = msg->Clone(false);
    delivered->Node(Message::kNameIndex) = sink.handler;
  }
  if (sink.mode == kHandle) {
    sink.object->Handle(delivered, false);
  } else if (sink.mode == kType) {
    sink.object->HandleType(delivered);
  } else if (auto* source = dynamic_cast<MsgSource*>(sink.object.Get())) {
    source->Export(delivered, sink.mode == kExportType);
  }
}

DataNode MsgSource::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MsgSource> kMessages{
      {"add_sink", &MsgSource::OnAddSink},
      {"remove_sink", &MsgSource::OnRemoveSink},
  };
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  // A subclass lists Vtn::Object among its own bases; a plain source has nobody to do that for it.
  if (result.IsUnhandled() && typeid(*this) == typeid(MsgSource)) {
    result = Vtn::Object::Handle(msg, false);
  }
  if (!result.IsUnhandled()) return result;
  if (warn) ReportUnhandled(this, msg);
  Export(msg, false);
  return result;
}

/// {source add_sink sink [events] [mode]}, where events is a name or a list of names and of
/// (name handler) pairs. Without events, or with an empty list, the sink hears everything.
void MsgSource::OnAddSink(Vtn::Object* sink, std::optional<DataNode> events,
                          std::optional<SinkMode> sinkMode) {
  const SinkMode mode = sinkMode.value_or(kHandle);
  if (!events) return AddSink(sink);
  const DataArray* list = events->LiteralArray();
  if (!list) return AddSink(sink, events->ForceSym(), {}, mode);
  if (list->Size() == 0) return AddSink(sink, {}, {}, mode);
  for (const DataNode& event : list->Nodes()) {
    if (event.Type() == kDataArray) {
      AddSink(sink, event.LiteralArray()->ForceSym(0), event.LiteralArray()->ForceSym(1), mode);
    } else {
      AddSink(sink, event.ForceSym(list), {}, mode);
    }
  }
}

/// {source remove_sink sink [event ...]}
void MsgSource::OnRemoveSink(DataArray* msg) {
  Vtn::Object* sink = msg->GetObj(2);
  if (msg->Size() == 3) RemoveSink(sink);
  for (const DataNode& event : msg->Nodes(3)) RemoveSink(sink, event.ForceSym(msg));
}
