#include "middleware/base/Platform.h"
#include "middleware/crypto/LZoCompression.h"
#include "middleware/crypto/ZLibCompression.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

Bytes Noise(size_t size) {
  Bytes bytes(size);
  for (uint8_t& byte : bytes) byte = Platform::GetRandomNumber(256);
  return bytes;
}

template <class Engine>
class CompressionTest : public MiddlewareTest {
 protected:
  Bytes Compress(const Bytes& bytes) {
    Buffer out(0);
    mEngine.Compress(Buffer(bytes), &out);
    return BytesOf(out);
  }
  Bytes Decompress(const Bytes& bytes) {
    Buffer buffer(bytes);
    mEngine.Decompress(&buffer);
    return BytesOf(buffer);
  }

  Engine mEngine;
};

using Engines = testing::Types<ZLibCompression, LZoCompression>;
TYPED_TEST_SUITE(CompressionTest, Engines);

TYPED_TEST(CompressionTest, WhatDoesNotShrinkIsStored) {
  for (const size_t size : {0, 10, 963, 70'000}) {
    const Bytes noise = Noise(size);
    Bytes stored = noise;
    stored.insert(stored.begin(), 0);
    EXPECT_EQ(this->Compress(noise), stored);
    EXPECT_EQ(this->Decompress(stored), noise);
  }
  EXPECT_EQ(this->mEngine.GetBytesOut(), this->mEngine.GetBytesIn() + 4);
}

TYPED_TEST(CompressionTest, WhatShrinksComesBackWhateverItsSize) {
  for (const size_t size : {1000, 1024, 300'000}) {
    const Bytes packed = this->Compress(Bytes(size));
    const size_t ratio = std::min<size_t>(size / (packed.size() - 1) + 1, 255);
    EXPECT_EQ(packed[0], (std::same_as<TypeParam, LZoCompression>) ? 1 : ratio);
    EXPECT_EQ(this->Decompress(packed), Bytes(size));
  }
}

TYPED_TEST(CompressionTest, ATruncatedStreamIsLoggedAndGivesNothing) {
  for (Bytes packed = this->Compress(Bytes(5000, 7)); packed.pop_back(), !packed.empty();) {
    EXPECT_EQ(this->Decompress(packed), Bytes());
    EXPECT_THAT(this->mLog.Take(),
                testing::Contains(testing::StartsWith(
                    "(Fatal) Corruption in buffer decompression. Got error: -")));
  }
}

TYPED_TEST(CompressionTest, DamagedStreamsLeaveTheEngineWorking) {
  this->mLog.Allow("(Fatal)");
  Bytes plain = Noise(100);
  plain.resize(900);
  const Bytes packed = this->Compress(plain);
  for (int i = 0; i < 3000; ++i) {
    Bytes damaged = packed;
    damaged[Platform::GetRandomNumber(damaged.size())] = Platform::GetRandomNumber(256);
    this->Decompress(damaged);
  }
  EXPECT_EQ(this->Decompress(packed), plain);
}

}  // namespace
}  // namespace Dideze
