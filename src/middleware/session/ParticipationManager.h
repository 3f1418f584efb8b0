#pragma once

#include "middleware/base/Containers.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

class EndPoint;
class Message;
class StationProbeList;

/// The stations that have asked this one whom they must be able to reach before they join. Each is
/// told of those that asked before it. Owned by the ObjDupProtocol.
class ParticipationManager {
 public:
  void AddPretendantURL(const EndPoint* endPoint, qList<StationURL> urls);
  /// Removes every entry of the end point.
  void RemovePretendantURL(const EndPoint* endPoint);

  void PrepareParticipantsMessage(Message& message) const;
  /// False when the list is cut short.
  static bool ExtractStationProbeList(Message& message, StationProbeList* probes);

 private:
  struct Pretendant {
    /// Only compared.
    const EndPoint* endPoint;
    qList<StationURL> urls;
  };

  qList<Pretendant> m_lstPretendants;
};

}  // namespace Dideze
