#include "game/net/peer/Declarations.h"

#include "game/net/peer/MessageBroker.h"
#include "middleware/backend/services/BackEndDeclarations.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/voice/StreamingProtocol.h"
#include "middleware/voice/VoiceChannel.h"

namespace Dideze {

constinit WKHandle gMessageBroker;
constinit WKHandle gVoiceChannel;

namespace {

void InitGameClasses() {
  MessageBroker::InitDOClass(DDLDeclarations::ReserveClassIDs(2) + 1);
  gMessageBroker.Init(MessageBroker::s_uiClassID);
  gVoiceChannel.Init(VoiceChannel::s_uiClassID);
}

constinit DDLDeclarations g_ddlVeltranoGame{DDLDeclarations::kUserSet, InitGameClasses};
/// The set of the game's service protocols. It has no classes, but takes up ids.
constinit DDLDeclarations g_ddlKestrova{DDLDeclarations::kUserSet,
                                        [] { DDLDeclarations::ReserveClassIDs(2); }};

}  // namespace

void VeltranoGameDDLDeclarations::Register() { g_ddlVeltranoGame.RegisterIfRequired(); }
void VeltranoGameDDLDeclarations::Withdraw() { g_ddlVeltranoGame.Withdraw(); }

void InitDOClasses() {
  ProcessAuthentication::SetTitle("Kestrova");
  g_ddlKestrova.RegisterIfRequired();
  AVStreamsDDLDeclarations::Register();
  AnyExtDDLDeclarations::Register();
  VeltranoGameDDLDeclarations::Register();
  MatchMakingServiceDDLDeclarations::Register();
  ProtocolFoundationDDLDeclarations::Register();
  STLExtDDLDeclarations::Register();
  VoiceChatExtDDLDeclarations::Register();
}

}  // namespace Dideze
