#pragma once

#include "game/online/protocols/QKEntityRecords.h"
#include "middleware/backend/services/ServiceProtocol.h"

namespace Dideze {

/// The characters and bands that the online service keeps, and its judgement of their names: a
/// `code` of 0 accepts a text. The gateway owns it while logged in.
class QKEntitiesClient : public ServiceProtocol<ClientProtocol, 102> {
 public:
  enum Method : uint32_t {
    kUpdatePlayer = 1,
    kUpdateCharacter,
    kUpdateCharSecData,
    kUpdateDuvi,
    kIsLegalCharacterName,
    kIsLegalDuviName,
    kIsLegalDuviMotto,
    kGetDuvi,
    kGetChar,
    kUpdateDuviSecData,
    kGetPresenceInfo,
  };

  QKEntitiesClient() {
    DeclareResults<String>({kUpdatePlayer});
    DeclareResults<QKCharacter, DateTime, DateTime>({kGetChar});
    DeclareResults<uint32_t>({kUpdateDuviSecData});
  }

  bool CallUpdateCharacter(ProtocolCallContext* context, const QKGuid& guid,
                           const QKCharacter& character, int8_t mode, int8_t* code,
                           uint32_t* number) {
    return Call(context, kUpdateCharacter, guid, character, mode, code, number);
  }
  bool CallUpdateCharSecData(ProtocolCallContext* context, const QKGuid& guid, uint32_t money,
                             uint32_t* number) {
    return Call(context, kUpdateCharSecData, guid, money, number);
  }
  bool CallUpdateDuvi(ProtocolCallContext* context, const QKGuid& guid, const QKDuvi& band,
                      int8_t mode, const qList<QKGuid>& members,
                      const qList<QKDuviTopScore>& topScores, int8_t* code, uint32_t* number) {
    return Call(context, kUpdateDuvi, guid, band, mode, members, topScores, code, number);
  }
  bool CallIsLegalCharacterName(ProtocolCallContext* context, const String& name, int8_t mode,
                                int8_t* code) {
    return Call(context, kIsLegalCharacterName, name, mode, code);
  }
  bool CallIsLegalDuviName(ProtocolCallContext* context, const String& name, int8_t mode,
                           int8_t* code) {
    return Call(context, kIsLegalDuviName, name, mode, code);
  }
  bool CallIsLegalDuviMotto(ProtocolCallContext* context, const String& motto, int8_t mode,
                            int8_t* code) {
    return Call(context, kIsLegalDuviMotto, motto, mode, code);
  }
  bool CallGetDuvi(ProtocolCallContext* context, const QKGuid& guid, QKDuviProfile* profile) {
    return Call(context, kGetDuvi, guid, profile);
  }
  bool CallGetPresenceInfo(ProtocolCallContext* context, const qList<QKPlatformGuid>& users,
                           qList<QKPresenceInfo>* presence) {
    return Call(context, kGetPresenceInfo, users, presence);
  }
};

}  // namespace Dideze
