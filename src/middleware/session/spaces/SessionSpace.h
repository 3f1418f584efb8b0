#pragma once

#include "middleware/session/spaces/DuplicationSpace.h"

namespace Dideze {

/// The space in which every station subscribes to the global objects. It has no members unless
/// s_bUseSessionSpace is set.
class SessionSpace : public DuplicationSpace {
 public:
  static SessionSpace& GetInstance();
  static void InitializeSpecialRelations();

  const char* GetClassNameString() const override { return "SessionSpace"; }

 private:
  SessionSpace();
  bool PSMatch(RootDO& publisher, RootDO& subscriber, bool judgingRelevance) override;
};

struct DefaultCellParameter : DataSet {
  uint32_t m_idDupSpace = 0;

  static constexpr std::tuple kFields{&DefaultCellParameter::m_idDupSpace};
};

/// The cell that holds every object of one space. The store owns it.
class DefaultCell : public ReplicatedClass<DefaultCell> {
 public:
  static void Declare(DOClass& cell);
  static void CreateFor(uint32_t spaceID);

  uint32_t GetDupSpaceID() const { return m_dsParam.m_idDupSpace; }

 private:
  bool ApproveFaultRecovery() override { return true; }
  bool ApproveEmigration(uint32_t) override { return true; }

  DefaultCellParameter m_dsParam;
};

}  // namespace Dideze
