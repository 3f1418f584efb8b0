#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

/// Takes bytes from outside, and says whether it accepted them.
using FuzzedReader = std::function<bool(std::string_view input)>;

/// The body of a test with "Fuzz" in the name of its suite. In scripts/fuzz it feeds the reader
/// ever new mutations of the seeds, and never returns. In any other build it checks that the reader
/// accepts each seed, so that the fuzzer goes on starting from sound input.
void Fuzz(const std::vector<std::string>& seeds, const FuzzedReader& read);

inline std::vector<uint8_t> FuzzBytes(std::string_view input) {
  return {input.begin(), input.end()};
}

std::string FuzzSeed(const auto& bytes) { return {bytes.begin(), bytes.end()}; }
