// Arithmetic, bits and comparison. Two integers give an integer, which wraps at 32 bits; a float on
// either side gives a float.

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <functional>

#include "engine/math/Rand.h"
#include "engine/math/Scalar.h"
#include "engine/system/script/Builtins.h"
#include "engine/system/script/DataRun.h"

namespace {

using Operator = DataNode (*)(const DataArray* call, const DataNode& a, const DataNode& b);

constexpr int kIntBits = 32;

bool EitherIsFloat(const DataNode& a, const DataNode& b) {
  return a.Type() == kDataFloat || b.Type() == kDataFloat;
}

template <class Op>
DataNode Arithmetic(const DataArray* call, const DataNode& a, const DataNode& b) {
  if (EitherIsFloat(a, b)) return Op()(a.Float(call), b.Float(call));
  return Op()(int64_t{a.Int(call)}, int64_t{b.Int(call)});
}

template <class Op>
DataNode Division(const DataArray* call, const DataNode& a, const DataNode& b) {
  if (b.Float(call) != 0) return Arithmetic<Op>(call, a, b);
  ScriptError(call, "Division by zero");
  return 0;
}

/// Has the divisor's sign, so that stepping back from 0 wraps round a list.
struct FlooredModulo {
  float operator()(float a, float b) const { return a - b * std::floor(a / b); }
  int64_t operator()(int64_t a, int64_t b) const { return (a % b + b) % b; }
};

template <class Op>
DataNode Bitwise(const DataArray* call, const DataNode& a, const DataNode& b) {
  return Op()(static_cast<uint32_t>(a.Int(call)), static_cast<uint32_t>(b.Int(call)));
}

struct ShiftLeft {
  uint32_t operator()(uint32_t bits, uint32_t by) const { return by < kIntBits ? bits << by : 0; }
};

struct ShiftRight {
  uint32_t operator()(uint32_t bits, uint32_t by) const { return by < kIntBits ? bits >> by : 0; }
};

DataNode Smaller(const DataArray* call, const DataNode& a, const DataNode& b) {
  return DataLess(call, b, a) ? b : a;
}

DataNode Larger(const DataArray* call, const DataNode& a, const DataNode& b) {
  return DataLess(call, a, b) ? b : a;
}

/// Combines all the arguments, from left to right.
template <Operator kOp>
DataNode Fold(DataArray* call) {
  DataNode result = call->Evaluate(1);
  for (int i = 2; i < call->Size(); ++i) result = kOp(call, result, call->Evaluate(i));
  return result;
}

template <DataFunc kCompute>
DataNode Update(DataArray* call) {
  const DataNode value = kCompute(call);
  DataAssign(call, 1, value);
  return value;
}

constexpr Operator kAdd = Arithmetic<std::plus<>>;
constexpr Operator kSubtract = Arithmetic<std::minus<>>;
constexpr Operator kMultiply = Arithmetic<std::multiplies<>>;
constexpr Operator kDivide = Division<std::divides<>>;
constexpr Operator kAnd = Bitwise<std::bit_and<>>;
constexpr Operator kOr = Bitwise<std::bit_or<>>;
constexpr Operator kXor = Bitwise<std::bit_xor<>>;

template <int kStep>
DataNode Step(DataArray* call) {
  return kAdd(call, call->Evaluate(1), kStep);
}

DataNode Minus(DataArray* call) {
  return call->Size() == 2 ? kSubtract(call, 0, call->Evaluate(1)) : Fold<kSubtract>(call);
}

DataNode Abs(DataArray* call) {
  const DataNode value = call->Evaluate(1);
  return value.Float(call) < 0 ? kSubtract(call, 0, value) : value;
}

DataNode Clamp(DataArray* call) {
  const DataNode value = call->Evaluate(1);
  const DataNode atLeastLow = Larger(call, value, call->Evaluate(2));
  return Smaller(call, atLeastLow, call->Evaluate(3));
}

DataNode Lerp(DataArray* call) {
  const float from = call->Float(1);
  const float to = call->Float(2);
  return std::lerp(from, to, call->Float(3));
}

DataNode Pow(DataArray* call) {
  const float base = call->Float(1);
  return std::pow(base, call->Float(2));
}

/// Text gives the number that it starts with, or 0.
template <class Number>
DataNode Convert(DataArray* call) {
  const DataNode value = call->Evaluate(1);
  if (value.Type() != kDataString && value.Type() != kDataSymbol) {
    return DataConvert<Number>::From(value, call);
  }
  const std::string_view text = value.LiteralText();
  Number number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

DataNode Whole(float value) { return DataNode(value).Int(); }

bool SameContents(const DataNode& a, const DataNode& b) {
  const DataArray* array = a.LiteralArray();
  if (!array || a.Type() != b.Type()) return a == b;
  const DataDescent descent(array);
  return descent && std::ranges::equal(array->Nodes(), b.LiteralArray()->Nodes(), SameContents);
}

/// Whether the test holds between each argument and the next.
template <bool (*kTest)(const DataArray* call, const DataNode& a, const DataNode& b)>
DataNode Chain(DataArray* call) {
  DataNode left = call->Evaluate(1);
  int i = 2;
  do {
    DataNode right = call->Evaluate(i);
    if (!kTest(call, left, right)) return false;
    left = std::move(right);
  } while (++i < call->Size());
  return true;
}

bool Equal(const DataArray*, const DataNode& a, const DataNode& b) { return SameContents(a, b); }

bool Unequal(const DataArray*, const DataNode& a, const DataNode& b) { return !SameContents(a, b); }

bool Greater(const DataArray* call, const DataNode& a, const DataNode& b) {
  return DataLess(call, b, a);
}

bool AtMost(const DataArray* call, const DataNode& a, const DataNode& b) {
  return !DataLess(call, b, a);
}

bool AtLeast(const DataArray* call, const DataNode& a, const DataNode& b) {
  return !DataLess(call, a, b);
}

DataNode RandomInRange(DataArray* call) {
  const int low = call->Int(1);
  const int high = call->Int(2);
  return low < high ? RandomInt(low, high) : low;
}

DataNode RandomReal(DataArray* call) {
  if (call->Size() == 1) return RandomFloat();
  const float low = call->Float(1);
  return RandomFloat(low, call->Float(2));
}

}  // namespace

bool DataLess(const DataArray* call, const DataNode& a, const DataNode& b) {
  if (a.IsText()) return a.LiteralText() < b.Str(call);
  return Arithmetic<std::less<>>(call, a, b).Bool();
}

void RegisterMathFuncs() {
  DataRegisterBuiltins({
      {"+", Fold<kAdd>},
      {"-", Minus},
      {"*", Fold<kMultiply>},
      {"/", Fold<kDivide>},
      {"mod", Fold<Division<FlooredModulo>>},
      {"++", Update<Step<1>>},
      {"--", Update<Step<-1>>},
      {"+=", Update<Fold<kAdd>>},
      {"-=", Update<Fold<kSubtract>>},
      {"*=", Update<Fold<kMultiply>>},
      {"/=", Update<Fold<kDivide>>},

      {"&", Fold<kAnd>},
      {"|", Fold<kOr>},
      {"^", Fold<kXor>},
      {"~", [](DataArray* call) { return DataNode(~call->Int(1)); }},
      {"<<", Fold<Bitwise<ShiftLeft>>},
      {">>", Fold<Bitwise<ShiftRight>>},
      {"&=", Update<Fold<kAnd>>},
      {"|=", Update<Fold<kOr>>},
      {"^=", Update<Fold<kXor>>},
      {"count_bits",
       [](DataArray* call) { return DataNode(std::popcount<uint32_t>(call->Int(1))); }},

      {"==", Chain<Equal>},
      {"!=", Chain<Unequal>},
      {"<", Chain<DataLess>},
      {"<=", Chain<AtMost>},
      {">", Chain<Greater>},
      {">=", Chain<AtLeast>},

      {"min", Fold<Smaller>},
      {"max", Fold<Larger>},
      {"clamp", Clamp},
      {"abs", Abs},
      {"lerp", Lerp},
      {"pow", Pow},
      {"sqrt", [](DataArray* call) { return DataNode(std::sqrt(call->Float(1))); }},
      {"log10", [](DataArray* call) { return DataNode(std::log10(call->Float(1))); }},
      {"sin",
       [](DataArray* call) { return DataNode(std::sin(call->Float(1) * kRadiansPerDegree)); }},
      {"cos",
       [](DataArray* call) { return DataNode(std::cos(call->Float(1) * kRadiansPerDegree)); }},

      {"int", Convert<int>},
      {"float", Convert<float>},
      {"floor", [](DataArray* call) { return Whole(std::floor(call->Float(1))); }},
      {"ceil", [](DataArray* call) { return Whole(std::ceil(call->Float(1))); }},
      {"round", [](DataArray* call) { return Whole(std::round(call->Float(1))); }},

      {"random_int", RandomInRange},
      {"random_float", RandomReal},
  });
}
