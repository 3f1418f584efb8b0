#pragma once

#include "middleware/objects/RootDO.h"
#include "middleware/objects/services/ElectionTable.h"

namespace Dideze {

/// The session's arbiter, which chooses a new master for each object whose station has failed. It
/// is the well-known object g_hdoPromotionReferee.
class PromotionReferee : public ReplicatedClass<PromotionReferee> {
 public:
  /// A host's say in the elections of its own objects, other than the well-known ones. The first
  /// may change this station's bid; the second judges each bid at the referee.
  static inline std::atomic<void (*)(DOHandle object, uint8_t* affinity, int32_t* delayMs)>
      s_pfComputeAffinity = nullptr;
  static inline std::atomic<uint8_t (*)(DOHandle object, DOHandle candidate, uint8_t affinity)>
      s_pfValidateAffinity = nullptr;

  static void Declare(DOClass& referee);

  /// True when the results are known at once. Otherwise they come with the call.
  bool InitiateNewMasterElection(RMCContext* context, DOHandle* newMaster,
                                 MasterVersion* newVersion, DOHandle object, DOHandle oldMaster,
                                 MasterVersion version);
  bool CallConfirmElection(RMCContext* context, DOHandle object, DOHandle oldMaster,
                           DOHandle newMaster);
  bool CallDeclinePromotion(RMCContext* context, DOHandle object, DOHandle oldMaster);

  /// The referee's own next master, on which all stations agree without asking.
  static DOHandle ElectOwnMaster(DOHandle oldMaster, DOHandle fallback);
  /// Forgets the elections that the station leads, if the referee is mastered here.
  static void ProcessLeavingStation(DOHandle station);
  bool ElectionIsInProgress();

 private:
  static bool IsSubjectToCustomAffinity(DOHandle object);
  static uint8_t ValidateAffinity(DOHandle object, DOHandle candidate, uint8_t affinity);
  void ComputeAffinity(DOHandle object, uint8_t* affinity, int32_t* delayMs) const;

  void ElectNewMaster(DOHandle object, DOHandle oldMaster, MasterVersion version,
                      DOHandle candidate, uint8_t affinity, uint16_t delayMs, DOHandle* newMaster,
                      MasterVersion* newVersion);
  void ConfirmElection(DOHandle object, DOHandle oldMaster, DOHandle newMaster);
  void DeclinePromotion(DOHandle object, DOHandle oldMaster);

  ElectionTable m_oElectionTable;
};

}  // namespace Dideze
