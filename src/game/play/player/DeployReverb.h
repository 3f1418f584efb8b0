#pragma once

/// A part's share in the reverb of deployed energy. That is on effect bus 0, which all players have
/// in common, so it sounds for as long as any part asks for it. The effects of a guitarist and of a
/// singer own one each.
class DeployReverb {
 public:
  DeployReverb() = default;
  DeployReverb(const DeployReverb&) = delete;
  DeployReverb& operator=(const DeployReverb&) = delete;
  ~DeployReverb() { Set(false); }

  void Set(bool on);

 private:
  bool mOn = false;
};
