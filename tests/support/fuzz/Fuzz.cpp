#include "support/fuzz/Fuzz.h"

#include <gtest/gtest.h>

#ifndef DUVI_FUZZ_FOLDER

void Fuzz(const std::vector<std::string>& seeds, const FuzzedReader& read) {
  for (size_t i = 0; i < seeds.size(); ++i) EXPECT_TRUE(read(seeds[i])) << "seed " << i;
}

#else

#include <sanitizer/lsan_interface.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*run)(const uint8_t*, size_t));

namespace {

const FuzzedReader* sReader = nullptr;

int ReadOne(const uint8_t* data, size_t size) {
  (*sReader)({reinterpret_cast<const char*>(data), size});
  return 0;
}

/// Where the running test keeps its corpus from one run to the next.
std::string MakeCorpus(const std::vector<std::string>& seeds) {
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  std::string name = std::string(test.test_suite_name()) + '.' + test.name();
  std::ranges::replace(name, '/', '.');
  const std::string folder = DUVI_FUZZ_FOLDER "/" + name;
  std::filesystem::create_directories(folder);
  for (size_t i = 0; i < seeds.size(); ++i) {
    std::ofstream(folder + "/seed" + std::to_string(i), std::ios::binary) << seeds[i];
  }
  return folder;
}

}  // namespace

void Fuzz(const std::vector<std::string>& seeds, const FuzzedReader& read) {
  const std::string corpus = MakeCorpus(seeds);
  const char* replayed = std::getenv("DUVI_FUZZ_INPUT");
  std::vector<std::string> options{
      "fuzz", "-max_total_time=60", "-timeout=120", "-print_final_stats=1",
      // A reader that keeps state may pass over a seed the first time.
      "-keep_seed=1", "-artifact_prefix=" + corpus + '-', replayed ? replayed : corpus};
  std::vector<char*> arguments;
  for (std::string& option : options) arguments.push_back(option.data());
  int argc = static_cast<int>(arguments.size());
  char** argv = arguments.data();

  // The driver exits with the fixture alive, which static destructors do not expect.
  std::atexit([] { std::_Exit(__lsan_do_recoverable_leak_check()); });
  sReader = &read;
  LLVMFuzzerRunDriver(&argc, &argv, ReadOne);
}

#endif
