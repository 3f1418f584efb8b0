#include "game/menus/songselect/StoreSort.h"

#include "engine/obj/MessageTable.h"
#include "game/menus/shell/MetaUtl.h"
#include "game/menus/songselect/Offer.h"

DataNode StoreSort::Handle(DataArray* msg, bool warn) {
  static const MessageTable<StoreSort> kMessages{
      {"compare_text",
       [](StoreSort&, const String& a, const String& b) { return AlphaKeyStrCmp(a, b, true); }},
      {"first_difference", &StoreSort::OnFirstDifference},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

DataNode StoreSort::OnFirstDifference(DataArray* msg) const {
  for (const DataNode& node : msg->Nodes(Message::kFirstArg)) {
    if (const float order = node.Float(msg); order != 0) return order;
  }
  return 0;
}

void StoreSort::Init() { HandleType(Message("cmp_init")); }

Symbol StoreSort::HandlerFor(const Offer& a, const Offer& b) {
  const std::pair types(a.OfferType(), b.OfferType());
  if (std::exchange(mLastTypes, types) != types) {
    mLastHandler = MakeString("cmp_%s_to_%s", types.first, types.second);
  }
  return mLastHandler;
}

float StoreSort::Compare(Offer& a, Offer& b) {
  const DataNode order = HandleType(Message(HandlerFor(a, b), &a, &b));
  if (!order.IsUnhandled()) return order.Float();
  const DataNode reverse = HandleType(Message(HandlerFor(b, a), &b, &a));
  return reverse.IsUnhandled() ? 0 : -reverse.Float();
}

DataNode StoreSort::Run(Symbol script, Offer& offer) { return HandleType(Message(script, &offer)); }

Symbol StoreSort::RunForSymbol(Symbol script, Offer& offer) {
  const DataNode result = Run(script, offer);
  return result.IsUnhandled() ? Symbol() : result.ForceSym(TypeDef());
}
