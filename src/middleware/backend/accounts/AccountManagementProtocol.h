#pragma once

#include "middleware/backend/data/Data.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// Records in the account service's answers, whose meaning is the service's affair.
struct BasicAccountInfo {
  uint32_t number = 0;
  String text;
  static constexpr std::tuple kFields{&BasicAccountInfo::number, &BasicAccountInfo::text};
};

struct AccountData {
  uint32_t firstNumber = 0;
  String firstText;
  uint32_t secondNumber = 0;
  String secondText;
  DateTime firstTime;
  DateTime secondTime;
  String thirdText;
  DateTime thirdTime;
  String fourthText;
  static constexpr std::tuple kFields{
      &AccountData::firstNumber, &AccountData::firstText, &AccountData::secondNumber,
      &AccountData::secondText,  &AccountData::firstTime, &AccountData::secondTime,
      &AccountData::thirdText,   &AccountData::thirdTime, &AccountData::fourthText};
};

/// The requests of the account service. `key` is the text of the key derived from a password, which
/// itself never travels. Shared by the AccountManagementClient and its jobs.
class AccountManagementProtocolClient : public ServiceProtocol<ClientProtocol, 25> {
 public:
  enum Method : uint32_t {
    kCreateAccount = 1,
    kChangePassword = 4,
    kCreateAccountWithCustomData = 21,
    kUpdateAccount = 23,
    kChangePasswordByGuest = 24,
    kCustomCreateAccount = 26,
  };

  AccountManagementProtocolClient();

  bool CallCreateAccount(ProtocolCallContext* context, qResult* result, const String& name,
                         const String& key, uint32_t value, const String& email) {
    return Call(context, kCreateAccount, result, name, key, value, email);
  }
  bool CallChangePassword(ProtocolCallContext* context, bool* done, const String& key) {
    return Call(context, kChangePassword, done, key);
  }
  bool CallCreateAccountWithCustomData(ProtocolCallContext* context, const String& name,
                                       const String& key, uint32_t value, const String& email,
                                       const DataHolder& first, const DataHolder& second) {
    return Call(context, kCreateAccountWithCustomData, name, key, value, email, first, second);
  }
  bool CallUpdateAccount(ProtocolCallContext* context, const String& key, const String& email,
                         const DataHolder& first, const DataHolder& second) {
    return Call(context, kUpdateAccount, key, email, first, second);
  }
  bool CallChangePasswordByGuest(ProtocolCallContext* context, const String& name,
                                 const String& email, const String& key) {
    return Call(context, kChangePasswordByGuest, name, email, key);
  }
  bool CallCustomCreateAccount(ProtocolCallContext* context, const String& name, const String& key,
                               uint32_t value, const String& email, const DataHolder& data,
                               uint32_t* id) {
    return Call(context, kCustomCreateAccount, name, key, value, email, data, id);
  }
};

}  // namespace Dideze
