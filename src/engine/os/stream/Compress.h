#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Raw deflate (RFC 1951), without header or checksum. Both give nothing on an error.

std::optional<std::vector<uint8_t>> CompressMem(std::span<const uint8_t> input);
/// Input that is damaged, cut short or larger than `maxSize` once inflated is an error.
std::optional<std::vector<uint8_t>> DecompressMem(std::span<const uint8_t> input, size_t maxSize);
