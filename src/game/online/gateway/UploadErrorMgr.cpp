#include "game/online/gateway/UploadErrorMgr.h"

#include "game/net/session/NetSession.h"
#include "game/net/session/SessionEvents.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"

UploadErrorMgr* TheUploadErrorMgr = nullptr;

void UploadErrorMgr::Init() {
  TheUploadErrorMgr = new UploadErrorMgr;
  TheNetSession->AddSink(TheUploadErrorMgr, SessionReadyMsg::kType);
}

void UploadErrorMgr::Terminate() { delete std::exchange(TheUploadErrorMgr, nullptr); }

DataNode UploadErrorMgr::Handle(DataArray* msg, bool) {
  if (Message(msg).Type() == SessionReadyMsg::kType) mShown.clear();
  return DataNode::Unhandled();
}

bool UploadErrorMgr::ShouldDisplayUploadError(int code, std::string_view name) {
  if (AlwaysShowError(code) || TheNetSession->Disabled()) return true;
  return mShown.insert(MakeErrorKey(code, name)).second;
}

bool UploadErrorMgr::AlwaysShowError(int code) {
  return code == OrbhallOpCompleteMsg::kNotLoggedIn;
}

String UploadErrorMgr::MakeErrorKey(int code, std::string_view name) {
  return MakeString("%d_%s", code, name);
}
