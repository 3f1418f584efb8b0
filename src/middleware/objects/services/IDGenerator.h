#pragma once

#include "middleware/objects/RootDO.h"

namespace Dideze {

/// The ids from m_uiFirst up to, but not including, m_uiLast.
struct Range : DataSet {
  uint32_t m_uiFirst = 0;
  uint32_t m_uiLast = 0;

  static constexpr std::tuple kFields{&Range::m_uiFirst, &Range::m_uiLast};

  uint32_t GetSize() const { return m_uiLast - m_uiFirst; }
  bool IsEmpty() const { return m_uiFirst == m_uiLast; }
};

/// Hands out the object ids of one class, whose id is its own object id. The master holds the ids
/// that are free; each station takes a block at a time, and asks for the next before it runs out.
class IDGenerator : public ReplicatedClass<IDGenerator> {
 public:
  static inline std::atomic<uint32_t> s_uiDefaultRequestRangeSize = 256;

  static void Declare(DOClass& generator);
  static DOHandle GetIDGenerator(uint32_t classID) { return {s_uiClassID, DOID{classID}}; }

  /// Waits that long for a block, if the station has none.
  bool GenerateID(uint32_t* id, uint32_t timeoutMs);
  /// Sets the free ids, between two bounds in either order. False on a duplica.
  bool SetIDRange(uint32_t a, uint32_t b);

 private:
  bool ApproveFaultRecovery() override { return true; }
  bool ApproveEmigration(uint32_t reason) override { return reason != kLoadBalancing; }
  void OperationEnd(DOOperation* operation) override;

  void RequestIDRangeFromMaster(uint32_t size, uint32_t* first, uint32_t* end);
  bool RequestLocalIDs();
  bool CanRequestLocalIDs() const;
  bool UseNextLocalRange();
  uint32_t GetNextLocalID();

  Range m_oMasterRange;
  Range m_oCurrentRange;
  Range m_oNextRange;
  uint32_t m_uiRequestRangeSize = s_uiDefaultRequestRangeSize;
  RMCContext m_oRequestContext;
};

}  // namespace Dideze
