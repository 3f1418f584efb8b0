#pragma once

#include "engine/obj/Object.h"

namespace Dideze {
class EmulationDevice;
}

/// Lets testers make the network worse, in each direction by itself. It starts disabled, with the
/// values of the configuration. Owned by Net; scripts know it as "emulator".
class NetworkEmulator : public Vtn::Object {
 public:
  NetworkEmulator();

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Neither touches the loss of packets, which only its own setter applies.
  void Enable();
  void Disable();

  /// In bits a second; -1 is no limit.
  void SetBandwidth(int in, int out) { Set(&Link::bandwidth, in, out); }
  /// In milliseconds.
  void SetJitter(int in, int out) { Set(&Link::jitter, in, out); }
  void SetLatency(int in, int out) { Set(&Link::latency, in, out); }
  /// In percent.
  void SetPacketDropProbability(int in, int out);

 private:
  struct Link {
    void Apply() const;

    Dideze::EmulationDevice* device = nullptr;  ///< The transport's.
    int bandwidth = -1;
    int jitter = 0;
    int latency = 0;
  };

  void Set(int Link::*setting, int in, int out);

  bool mEnabled = false;
  Link mIncoming;
  Link mOutgoing;
};
