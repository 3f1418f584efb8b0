#include "middleware/objects/operations/DOOperation.h"

#include "middleware/objects/StationBase.h"

namespace Dideze {

DOOperation::DOOperation(DOHandle origin, const DORef& target)
    : Operation((origin.IsValid() ? origin : StationBase::GetLocalStation()).GetValue()),
      mTarget(target) {}

bool ChangeMasterStationOperation::IsAPromotion() const {
  return GetNewMasterStation() == StationBase::GetLocalStation();
}

bool ChangeMasterStationOperation::IsARoleChange() const {
  return IsAPromotion() || GetOldMasterStation() == StationBase::GetLocalStation();
}

DOHandle ChangeMasterStationOperation::GetImplicitStationConnection() const {
  const bool staysHere = IsAPromotion() || (mNewMaster && mNewMaster->IsADuplicationMaster());
  return staysHere ? DOHandle() : GetNewMasterStation();
}

std::unique_ptr<DOOperation> ChangeMasterStationOperation::Clone() const {
  return std::make_unique<ChangeMasterStationOperation>(*this);
}

DOHandle ChangeDupSetOperation::GetImplicitStationConnection() const {
  return mAdd ? GetTargetStation() : DOHandle();
}

std::unique_ptr<DOOperation> ChangeDupSetOperation::Clone() const {
  return std::make_unique<ChangeDupSetOperation>(*this);
}

}  // namespace Dideze
