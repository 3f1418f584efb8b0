#pragma once

#include <vector>

#include "engine/obj/Message.h"
#include "engine/obj/ObjPtr.h"

/// The mix-in of objects that broadcast messages to subscribers. Delivery is synchronous and in the
/// order of subscription; a sink may subscribe, unsubscribe or die while a message is going out.
class MsgSource : public virtual Vtn::Object {
 public:
  /// How a message reaches a sink.
  enum SinkMode : int {
    kHandle,      ///< Through its Handle.
    kExport,      ///< Broadcast again by the sink, itself a source.
    kType,        ///< Through its script type's handler only.
    kExportType,  ///< Both of the last two.
  };

  OBJ_CLASS_NAME("MsgSource")
  MsgSource();
  ~MsgSource() override;

  /// Subscribes `sink` to `event`, or to every message for the empty symbol, in place of an earlier
  /// subscription to the same. With a `handler`, the message arrives under that name instead.
  void AddSink(Vtn::Object* sink, Symbol event = {}, Symbol handler = {}, SinkMode mode = kHandle);
  /// The empty symbol ends all of the sink's subscriptions.
  void RemoveSink(Vtn::Object* sink, Symbol event = {});
  /// Whether a sink has subscribed to `event` by name.
  bool HasSinkFor(Symbol event) const;
  /// Subscribes to `other` for whatever this source's own sinks listen to, and passes it on to
  /// them.
  void ChainSource(MsgSource* other);
  /// Adds the subscriptions that `other` has.
  void MergeSinks(const MsgSource* other);

  /// Sends `msg` to the sinks; with `toOwner`, to this object's script type first.
  virtual void Export(DataArray* msg, bool toOwner = true);

  /// Takes "add_sink" and "remove_sink". Any other message is exported, and answered as unhandled.
  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  struct Sink {
    ObjPtr<Vtn::Object> object;  ///< Null once the subscription has ended.
    Symbol event;
    Symbol handler;
    SinkMode mode = kHandle;
  };

  /// Takes a copy, because the list may grow while the sink handles the message.
  static void Deliver(Sink sink, DataArray* msg);
  void DropEndedSinks();
  void OnAddSink(Vtn::Object* sink, std::optional<DataNode> events, std::optional<SinkMode> mode);
  void OnRemoveSink(DataArray* msg);

  std::vector<Sink> mSinks;
  int mExportDepth = 0;  ///< While above 0, entries keep their places.
};
