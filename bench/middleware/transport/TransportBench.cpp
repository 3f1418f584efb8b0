#include <benchmark/benchmark.h>
#include <lzo/lzo1x.h>

#include <random>

#include "bench/support/AllocationCounter.h"
#include "middleware/base/ByteStream.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rudp/RUDPStream.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/packet/PacketIn.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {
namespace {

constexpr uint32_t kPayloadSize = 963;

/// Records of a few changing bytes and some padding, as remote calls have.
std::vector<uint8_t> Payload() {
  std::minstd_rand random;
  std::vector<uint8_t> bytes(kPayloadSize);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = i % 16 < 6 ? random() : 0;
  return bytes;
}

/// As the game sets the middleware up.
void Configure() {
  EventLog::GetInstance()->SetLogLevel(EventLog::Fatal);
  Core::s_bUsesThreads = false;
  Network::UseCompressionAlgorithm(Network::LZo);
}

void PackUnpack(benchmark::State& state) {
  Configure();
  Network::Use network;
  const auto payload = MakeRef<Buffer>(Payload());
  AllocationCounter allocations(state);
  for (auto _ : state) {
    const auto out = MakeRef<PacketOut>(nullptr, PacketType::Data, 0, payload);
    out->SetSourceVirtualPort({StreamType::BackEnd, 1});
    ByteStream wire;
    out->Pack(&wire);
    const auto in = MakeRef<PacketIn>();
    if (!in->Unpack(&wire) || in->GetPayload()->GetContentSize() != kPayloadSize) {
      state.SkipWithError("The packet did not come back");
    }
  }
}
BENCHMARK(PackUnpack)->Name("Transport/PackUnpack");

/// The floor under PackUnpack: the same bytes through the compressor and the cipher, and back.
void BareLzoRc4(benchmark::State& state) {
  lzo_init();
  const RC4Encryption cipher;
  const std::vector<uint8_t> payload = Payload();
  std::vector<uint8_t> wire(2 * kPayloadSize), back(kPayloadSize), work(LZO1X_1_MEM_COMPRESS);
  for (auto _ : state) {
    lzo_uint wireSize = wire.size(), backSize = back.size();
    lzo1x_1_compress(payload.data(), payload.size(), wire.data(), &wireSize, work.data());
    cipher.EncryptDecrypt({wire.data(), wireSize});
    cipher.EncryptDecrypt({wire.data(), wireSize});
    lzo1x_decompress_safe(wire.data(), wireSize, back.data(), &backSize, nullptr);
  }
  if (back != payload) state.SkipWithError("The bytes did not come back");
}
BENCHMARK(BareLzoRc4)->Name("Transport/BareLzoRc4");

/// What the network thread pays every few milliseconds while a real socket has nothing to say.
void IdleDispatch(benchmark::State& state) {
  Configure();
  RUDPStream stream(StreamType::Replication, nullptr);
  stream.Initialize();
  if (!stream.GetTransport()->StartListen(0, nullptr, false, 0) || !stream.StartListen(0)) {
    state.SkipWithError("No free port");
  }
  AllocationCounter allocations(state);
  for (auto _ : state) Scheduler::GetInstance()->Dispatch(4);
}
BENCHMARK(IdleDispatch)->Name("Transport/IdleDispatch");

}  // namespace
}  // namespace Dideze
