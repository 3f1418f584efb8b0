#pragma once

#include <functional>
#include <type_traits>

#include "middleware/rmc/Codec.h"

namespace Dideze {

/// Reads a call's results from its response. It writes them only when all could be read.
using ResultReader = std::function<void(Message&)>;

/// The parameters of a remote method, which are all that its stub and its decoder need to know.
/// A pointer is a result; everything else is an argument. Both kinds travel in declaration order.
template <class... Params>
class Signature {
  template <class P>
  using Value = std::remove_cvref_t<std::remove_pointer_t<P>>;
  static_assert((!std::is_const_v<std::remove_pointer_t<Params>> && ...),
                "A pointer is a result: pass arguments by value or by reference");

 public:
  /// The caller's side: writes the arguments, and returns what will fill in the results. Those with
  /// a null pointer are dropped.
  static ResultReader AddArguments([[maybe_unused]] Message& request, const Params&... params) {
    (AddArgument(request, params), ...);
    if constexpr ((std::is_pointer_v<Params> || ...)) {
      return std::apply([](auto*... results) { return MakeReader(results...); },
                        std::tuple_cat(KeepResult(params)...));
    } else {
      return nullptr;
    }
  }

  /// The callee's side: reads the arguments and calls `method`. Then `respond` gives the message
  /// for the results, or null for none. False, with nothing called, when the request is cut short.
  template <class Method, class Respond>
  static bool Serve(Message& request, Method method, Respond respond) {
    std::tuple<Value<Params>...> storage{};
    const auto serve = [&](auto&... values) {
      (ExtractArgument<Params>(request, values), ...);
      if (request.HasError()) return false;
      method(Pass<Params>(values)...);
      if ([[maybe_unused]] Message* response = respond()) {
        (AddResult<Params>(*response, values), ...);
      }
      return true;
    };
    return std::apply(serve, storage);
  }

 private:
  template <class P>
  static void AddArgument([[maybe_unused]] Message& request, [[maybe_unused]] const P& param) {
    if constexpr (!std::is_pointer_v<P>) AddValues(request, param);
  }
  template <class P>
  static auto KeepResult([[maybe_unused]] const P& param) {
    if constexpr (std::is_pointer_v<P>) {
      return std::tuple(param);
    } else {
      return std::tuple();
    }
  }
  template <class... T>
  static ResultReader MakeReader(T*... results) {
    return [results...](Message& response) {
      const auto read = [&](T&... values) {
        if (!ExtractValues(response, values...)) return;
        ((results ? void(*results = std::move(values)) : void()), ...);
      };
      std::tuple<T...> storage{};
      std::apply(read, storage);
    };
  }

  template <class P>
  static void ExtractArgument([[maybe_unused]] Message& request, [[maybe_unused]] Value<P>& value) {
    if constexpr (!std::is_pointer_v<P>) ExtractValues(request, value);
  }
  template <class P>
  static decltype(auto) Pass(Value<P>& value) {
    if constexpr (std::is_pointer_v<P>) {
      return &value;
    } else {
      return (value);
    }
  }
  template <class P>
  static void AddResult([[maybe_unused]] Message& response,
                        [[maybe_unused]] const Value<P>& value) {
    if constexpr (std::is_pointer_v<P>) AddValues(response, value);
  }
};

/// Takes a member function apart for remote use. Its return value counts as a result that stands
/// before all of its parameters.
template <class Method>
struct RemoteMethod;

template <class T, class... Params>
struct RemoteMethod<void (T::*)(Params...)> {
  using Class = T;
  using Parameters = Signature<Params...>;

  static auto Bind(T& object, void (T::*method)(Params...)) {
    return [&object, method](auto&&... params) { (object.*method)(params...); };
  }
};

template <class T, class R, class... Params>
struct RemoteMethod<R (T::*)(Params...)> {
  using Class = T;
  using Parameters = Signature<R*, Params...>;

  static auto Bind(T& object, R (T::*method)(Params...)) {
    return
        [&object, method](R* result, auto&&... params) { *result = (object.*method)(params...); };
  }
};

}  // namespace Dideze
