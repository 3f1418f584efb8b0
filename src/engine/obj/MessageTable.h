#pragma once

// What scripts can send to a class, as one table in its Handle:
//
//   DataNode Countdown::Handle(DataArray* msg, bool warn) {
//     static const MessageTable<Countdown> kMessages{
//         {"start", &Countdown::Start},           // void Start(float seconds)
//         {"stop", &Countdown::Stop},             // void Stop(std::optional<float> fade)
//         {"seconds", &Countdown::mSeconds},      // answers the member
//         {"set_steps", &Countdown::OnSetSteps},  // takes DataArray*, the whole message
//         {ButtonDownMsg::kType, &Countdown::OnButtonDown},  // takes const ButtonDownMsg&
//         {"add", [](Countdown& self, float seconds) { self.mSeconds += seconds; }},
//     };
//     return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
//   }
//
// Arguments are evaluated from left to right and converted by DataConvert; one that is itself an
// array is a DataArrayPtr. A handler without a result answers 0, and one that answers the unhandled
// value passes the message on to the base classes.

#include <initializer_list>
#include <optional>
#include <vector>

#include "engine/obj/Message.h"
#include "engine/obj/Object.h"
#include "engine/obj/StoredCallable.h"

namespace message_table {

/// Reads the handler's parameter of type T from element `index` of a message.
template <class T>
struct Argument {
  static auto Read(DataArray* msg, int index) {
    return DataConvert<T>::From(msg->Node(index), msg);
  }
};

template <class T>
struct Argument<std::optional<T>> {
  static std::optional<T> Read(DataArray* msg, int index) {
    if (index >= msg->Size()) return std::nullopt;
    return Argument<T>::Read(msg, index);
  }
};

template <>
struct Argument<DataArray*> {
  static DataArray* Read(DataArray* msg, int) { return msg; }
};

template <>
struct Argument<const DataArray*> : Argument<DataArray*> {};

template <std::derived_from<Message> T>
struct Argument<T> {
  static T Read(DataArray* msg, int) { return T(msg); }
};

/// Calls a handler from a constructor, because only braces fix the order of evaluating arguments.
struct Call {
  template <class F, class T, class... Args>
  Call(F handler, T& self, Args&&... args) {
    if constexpr (std::is_void_v<decltype(InvokeOn(handler, self, args...))>) {
      InvokeOn(handler, self, args...);
    } else {
      result = ToDataNode(InvokeOn(handler, self, args...));
    }
  }

  DataNode result;
};

template <class... Params>
struct ParameterList {
  template <class T, class F>
  static DataNode Thunk(void* self, const StoredCallable& handler, DataArray* msg) {
    return [&]<size_t... kIndex>(std::index_sequence<kIndex...>) {
      return Call{handler.As<F>(), *static_cast<T*>(self),
                  Argument<std::remove_cvref_t<Params>>::Read(msg, Message::kFirstArg + kIndex)...}
          .result;
    }(std::index_sequence_for<Params...>());
  }
};

// The parameters that a handler takes from the message. These serve only inside decltype.
template <class R, class C, class... Params>
ParameterList<Params...> ParametersOf(R (C::*)(Params...));
template <class R, class C, class... Params>
ParameterList<Params...> ParametersOf(R (C::*)(Params...) const);
template <class R, class C>
  requires std::is_object_v<R>
ParameterList<> ParametersOf(R C::*);
template <class R, class Self, class... Params>
ParameterList<Params...> ParametersOfLambda(R (*)(Self&, Params...));
template <class Lambda>
  requires std::is_class_v<Lambda>
auto ParametersOf(Lambda lambda) -> decltype(ParametersOfLambda(+lambda));

}  // namespace message_table

/// All of MessageTable that does not depend on the class.
class MessageTableBase {
 public:
  struct Handler {
    const char* name = nullptr;
    DataNode (*thunk)(void* self, const StoredCallable& callable, DataArray* msg) = nullptr;
    StoredCallable callable;
  };

 protected:
  MessageTableBase();
  ~MessageTableBase();

  void Add(const Handler& handler);
  /// The unhandled value when the table has no such message.
  DataNode Run(void* self, DataArray* msg) const;

 private:
  std::vector<Symbol> mNames;  ///< Apart from the handlers, so that a search reads few cache lines.
  std::vector<Handler> mHandlers;
};

[[gnu::cold]] void ReportUnhandled(Vtn::Object* object, DataArray* msg);

template <class T>
class MessageTable : MessageTableBase {
 public:
  struct Entry : Handler {
    template <class F>
    Entry(const char* name, F handler)
        : Handler{name, &decltype(message_table::ParametersOf(handler))::template Thunk<T, F>,
                  StoredCallable(handler)} {}
  };

  MessageTable(std::initializer_list<Entry> entries) {
    for (const Entry& entry : entries) Add(entry);
  }

  /// Offers the message to the table and then to each of `Bases`, until one takes it.
  template <class... Bases>
  DataNode Dispatch(T& self, DataArray* msg, bool warn) const {
    DataNode result = Run(&self, msg);
    return result.IsUnhandled() ? DispatchToBases<Bases...>(self, msg, warn) : result;
  }

  /// The whole of Handle for a class that has no messages of its own.
  template <class... Bases>
  static DataNode DispatchToBases(T& self, DataArray* msg, [[maybe_unused]] bool warn) {
    DataNode result = DataNode::Unhandled();
    if ((... || !(result = HandleAs<Bases>(self, msg)).IsUnhandled())) return result;
    if constexpr (std::is_base_of_v<Vtn::Object, T>) {
      if (warn) ReportUnhandled(&self, msg);
    }
    return result;
  }

 private:
  template <class Base>
  static DataNode HandleAs(T& self, DataArray* msg) {
    return self.Base::Handle(msg, false);
  }
};
