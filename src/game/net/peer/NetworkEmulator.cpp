#include "game/net/peer/NetworkEmulator.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/SystemConfig.h"
#include "middleware/transport/RootTransport.h"

NetworkEmulator::NetworkEmulator() {
  SetName("emulator", ObjectDir::sMainDir);
  mIncoming.device = Dideze::RootTransport::GetInstance()->GetInputEmulationDevice();
  mOutgoing.device = Dideze::RootTransport::GetInstance()->GetOutputEmulationDevice();

  const auto configure = [this](Symbol key, int Link::*setting) {
    const DataArray* entry = SystemConfig("net", "emulator", key);
    Set(setting, entry->Int(1), entry->Int(2));
  };
  configure("bandwidth", &Link::bandwidth);
  configure("jitter", &Link::jitter);
  configure("latency", &Link::latency);
}

DataNode NetworkEmulator::Handle(DataArray* msg, bool warn) {
  static const MessageTable<NetworkEmulator> kMessages{
      {"enable", &NetworkEmulator::Enable},
      {"disable", &NetworkEmulator::Disable},
      {"set_bandwidth", &NetworkEmulator::SetBandwidth},
      {"set_jitter", &NetworkEmulator::SetJitter},
      {"set_latency", &NetworkEmulator::SetLatency},
      {"set_dropprob", &NetworkEmulator::SetPacketDropProbability},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void NetworkEmulator::Link::Apply() const {
  device->Enable();
  device->SetBandwidth(bandwidth);
  device->SetJitter(jitter);
  device->SetLatency(latency);
}

void NetworkEmulator::Enable() {
  mEnabled = true;
  mIncoming.Apply();
  mOutgoing.Apply();
}

void NetworkEmulator::Disable() {
  if (!std::exchange(mEnabled, false)) return;
  Link{mIncoming.device}.Apply();
  Link{mOutgoing.device}.Apply();
}

void NetworkEmulator::Set(int Link::*setting, int in, int out) {
  mIncoming.*setting = in;
  mOutgoing.*setting = out;
  if (mEnabled) Enable();
}

void NetworkEmulator::SetPacketDropProbability(int in, int out) {
  if (!mEnabled) return;
  mIncoming.device->SetPacketDropProbability(in / 100.0f);
  mOutgoing.device->SetPacketDropProbability(out / 100.0f);
}
