#include "middleware/backend/accounts/AccountManagementProtocol.h"

#include "middleware/base/Containers.h"

namespace Dideze {

AccountManagementProtocolClient::AccountManagementProtocolClient() {
  DeclareResults<qResult>({3, 11, 12, 13});
  DeclareResults<bool>({5, 20});
  DeclareResults<String>({6, 18});
  DeclareResults<qResult, AccountData>({7});
  DeclareResults<bool, DataHolder>({8, 9});
  DeclareResults<bool, qList<DataHolder>>({10});
  DeclareResults<qList<BasicAccountInfo>>({14, 25});
  DeclareResults<DateTime, DateTime, DateTime>({19});
  DeclareResults<AccountData, DataHolder, DataHolder>({22});
  DeclareResults<uint32_t>({27});
}

}  // namespace Dideze
