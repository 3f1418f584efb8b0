#include "engine/system/Symbol.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <unordered_set>
#include <vector>

namespace {

class SymbolTable {
 public:
  /// Never destroyed, so that symbols in statics are good to the end.
  static SymbolTable& Get() {
    static auto* const sTable = new SymbolTable;
    return *sTable;
  }

  const char* Intern(std::string_view text) {
    const std::lock_guard lock(mMutex);
    auto found = mTexts.find(text);
    if (found == mTexts.end()) found = mTexts.insert(Store(text)).first;
    return found->data();
  }

  void Reserve(size_t textBytes, size_t symbols) {
    const std::lock_guard lock(mMutex);
    mTexts.reserve(symbols);
    MakeRoom(textBytes);
  }

 private:
  static constexpr size_t kBlockBytes = 64 * 1024;

  std::string_view Store(std::string_view text) {
    MakeRoom(text.size() + 1);
    char* stored = mFree;
    mFree = std::ranges::copy(text, stored).out;
    *mFree++ = '\0';
    return {stored, text.size()};
  }

  void MakeRoom(size_t bytes) {
    if (bytes <= static_cast<size_t>(mEnd - mFree)) return;
    const size_t size = std::max(bytes, kBlockBytes);
    mFree = mBlocks.emplace_back(std::make_unique_for_overwrite<char[]>(size)).get();
    mEnd = mFree + size;
  }

  std::mutex mMutex;
  std::unordered_set<std::string_view> mTexts;
  std::vector<std::unique_ptr<char[]>> mBlocks;
  char* mFree = nullptr;  ///< The unused part of the newest block.
  char* mEnd = nullptr;
};

}  // namespace

Symbol::Symbol(std::string_view text) {
  // A symbol is read as far as its first zero, so two that read the same must be the same.
  text = text.substr(0, text.find('\0'));
  if (!text.empty()) mText = SymbolTable::Get().Intern(text);
}

void Symbol::PreInit(int textBytes, int symbols) { SymbolTable::Get().Reserve(textBytes, symbols); }
