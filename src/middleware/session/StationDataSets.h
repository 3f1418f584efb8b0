#pragma once

#include <array>
#include <tuple>

#include "middleware/objects/StationBase.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

/// How a station is reached. Bandwidths and latencies are the host's to set.
struct ConnectionInfo : DataSet {
  static constexpr int kURLSlots = 5;

  /// Empty for a slot that is unused or does not exist.
  String GetURL(int slot) const;
  void SetURL(int slot, String url);
  /// Takes the first free slot, if the address is not listed before it. Without one, a public URL
  /// takes the last slot.
  void AddURL(const StationURL& url);

  void Add(Message& message) const;
  void Extract(Message& message);

  bool m_bURLInitialized = false;
  std::array<String, kURLSlots> m_strStationURLs;
  uint32_t m_uiInputBandwidth = 0;
  uint32_t m_uiInputLatency = 0;
  uint32_t m_uiOutputBandwidth = 0;
  uint32_t m_uiOutputLatency = 0;
};

/// Who a station's process says it is. It never changes.
struct StationIdentification : DataSet {
  String m_strIdentificationToken;
  String m_strProcessName;
  uint32_t m_uiProcessType = ProcessType::kUnspecified;
  uint32_t m_uiProductVersion = 0;

  static constexpr std::tuple kFields{
      &StationIdentification::m_strIdentificationToken, &StationIdentification::m_strProcessName,
      &StationIdentification::m_uiProcessType, &StationIdentification::m_uiProductVersion};
};

struct StationInfo : DataSet {
  /// Takes the address of the machine's first interface.
  void InitMachineUniqueID();

  DOHandle m_hObserver;
  uint32_t m_uiMachineUID = 0;

  static constexpr std::tuple kFields{&StationInfo::m_hObserver, &StationInfo::m_uiMachineUID};
};

/// Where a station stands in the session. An update that moves it backwards is undone.
class StationState : public DataSet {
 public:
  static bool ValidateTransition(StationBase::_State from, StationBase::_State to);

  StationBase::_State Get() const { return m_ui16State; }
  void Set(StationBase::_State state) { m_ui16State = state; }

  void Add(Message& message) const { message << m_ui16State; }
  void Extract(Message& message) { message >> m_ui16State; }
  void OperationBegin(DOOperation*) override { mStateBefore = m_ui16State; }
  void OperationEnd(DOOperation* operation) override;

 private:
  StationBase::_State m_ui16State = StationBase::Unset;
  StationBase::_State mStateBefore = StationBase::Unset;
};

}  // namespace Dideze
