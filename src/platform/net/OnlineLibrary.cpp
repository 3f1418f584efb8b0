#include "platform/net/OnlineLibrary.h"

#include <array>
#include <bit>
#include <charconv>
#include <mutex>

#include "platform/machine/Storage.h"
#include "platform/net/SecureRandom.h"

namespace platform {
namespace {

std::optional<uint64_t> ReadNumber(const std::string& path) {
  const std::string text = ReadWholeFile(path).value_or("");
  uint64_t number = 0;
  const auto error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
  return error == std::errc() ? std::optional(number) : std::nullopt;
}

uint64_t DrawNumber() {
  std::array<uint8_t, sizeof(uint64_t)> bytes;
  FillSecureRandom(bytes);
  return std::bit_cast<uint64_t>(bytes);
}

}  // namespace

OnlineLibrary& OnlineLibrary::Machine() {
  static OnlineLibrary sLibrary;
  return sLibrary;
}

std::optional<uint64_t> OnlineLibrary::UserNumber() const {
  static std::mutex sMutex;
  const std::scoped_lock lock(sMutex);
  const std::string path = UserFolder() + "/user_number";
  if (const auto kept = ReadNumber(path)) return kept;
  const uint64_t number = DrawNumber();
  if (!WriteWholeFile(path, std::to_string(number) + '\n')) return std::nullopt;
  return number;
}

}  // namespace platform
