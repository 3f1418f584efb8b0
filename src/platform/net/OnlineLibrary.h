#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// The machine's own online account, which it logs in to before it turns to the game's back end. A
/// desktop has none, so each operation is done at once. One operation runs at a time.
class OnlineLibrary {
 public:
  enum class Progress { kBusy, kDone, kFailed, kCancelled };

  /// The one that belongs to this machine.
  static OnlineLibrary& Machine();

  virtual ~OnlineLibrary() = default;

  /// Each is false when it cannot start.
  virtual bool StartLogin() { return true; }
  virtual bool StartTokenRequest([[maybe_unused]] std::string_view service) { return true; }
  virtual Progress Process() { return Progress::kDone; }
  virtual void Abort() {}
  /// Vouches for the machine to a service, once a request for it is done.
  virtual std::string Token() const { return "desktop"; }

  /// A random number that is drawn once and kept in the user's folder. Nothing when it cannot be
  /// kept there. Safe on any thread.
  virtual std::optional<uint64_t> UserNumber() const;
};

}  // namespace platform
